/*
 * Checks that links must be full web addresses, except that whatsapp also takes a phone number.
 */
import { expect, test } from 'vitest'
import { isSocialLink, type SocialLink } from './socialLinks'

test.each<[SocialLink, string, boolean]>([
  ['facebook', 'https://social.example/shop', true],
  ['facebook', 'social.example/shop', false],
  ['website', 'javascript:alert(1)//https://', false],
  ['whatsapp', '+94 77 123 4567', true],
  ['facebook', '0771234567', false],
])('%s may lead to %s: %s', (key, value, isAllowed) => {
  expect(isSocialLink(key, value)).toBe(isAllowed)
})
