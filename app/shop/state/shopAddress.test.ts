/*
 * Checks which addresses below the store folder name a shop and which give an empty slug.
 */
import { expect, test } from 'vitest'
import { resolveShopSlug } from './shopAddress'

test.each([
  ['shop-1', 'shop-1'],
  ['shop--1/', 'shop--1'],
  ...['Shop-1', 'ab', '-ab', 'a'.repeat(51), 'shop-1/cart', ''].map(wrong => [wrong, '']),
])('store/%s is the shop "%s"', (rest, slug) => {
  expect(resolveShopSlug(`/app/store/${rest}`, '/app/')).toBe(slug)
})
