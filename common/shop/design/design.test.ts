/*
 * Pins down how designs, links and collection groups behave on odd input. The tables feed
 * addresses to the link functions, and the longer tests pass whole designs and product lists
 * through the public functions. Several expected numbers depend on the order of filtering and
 * cutting inside normalizeShopDesign.
 */
import { expect, test } from 'vitest'
import { buildCollectionGroups } from './collectionGroups'
import { chosen, createSection, moveSection } from './design'
import { resolveShopMediaUrl, sanitizeDesignLink } from './links'
import { normalizeShopDesign } from './normalizeShopDesign'
import { buildTemplateDesign, designOrDefault, SHOP_TEMPLATES } from './templates'

// Each address must fail both functions, the second one even with the looser rule for product
// files. "catalog" fails since it has no leading slash, no scheme and no picture ending.
test.each([
  'javascript:alert(1)',
  ' JaVaScRiPt:alert(1)',
  'java\tscript:alert(1)',
  'data:text/html,<script>alert(1)</script>',
  '//evil.lk/a.png',
  '/\\evil.lk',
  '/\n/evil.lk',
  'https://shop.lk@evil.lk/',
  'catalog',
])('%j is neither a link nor a picture', address => {
  expect([sanitizeDesignLink(address), resolveShopMediaUrl(address, true)]).toEqual(['', ''])
})

// Uploads end up under one path whatever host or folder they name. A bare file name counts only
// for a product, and the last path is refused because parsing shortens it to one that begins with
// two slashes.
test.each([
  ['upload/products/a.png', false, '/pos/upload/products/a.png'],
  ['https://old.lk/test/upload/a.png?v=2', false, '/pos/upload/a.png?v=2'],
  ['https://cdn.lk/a b.png', false, 'https://cdn.lk/a%20b.png'],
  ['a.JPG', true, '/pos/upload/products/a.JPG'],
  ['a.jpg', false, ''],
  ['/.//evil.lk/a.png', false, ''],
])('the picture %s (of a product: %s) is fetched from "%s"', (address, isOfProduct, fetched) => {
  expect(resolveShopMediaUrl(address, isOfProduct)).toBe(fetched)
})

test('whatever comes is repaired into a design, which a second pass leaves as it is', () => {
  // The emoji takes two code units, so the cut at 200 would keep half of it; 199 letters remain.
  const design = normalizeShopDesign({
    theme: { radius: '', width: 500, gap: 'abc', accent: '#abc', text: '#ABCDEF', font: 'toString' },
    announcement: `${'a'.repeat(199)}😀`,
    sections: [
      null,
      { type: 'constructor' },
      { type: 'hero', id: 'intro', link: ' #catalog ', image: '#catalog', eyebrow: { a: 1 }, note: 'stays' },
      {
        type: 'gallery',
        id: 'intro',
        images: ['bad', ...Array(14).fill('/a.png')],
        columns: 9,
        padding: 12.5,
      },
      ...Array(45).fill({ type: 'text', background: 'url(//evil.lk)' }),
    ],
  })
  // The empty radius reads as 0, which is in range, while "abc" is no number and gives the default
  // gap of 20.
  expect(design).toMatchObject({
    theme: { radius: 0, width: 760, gap: 20, accent: '#27664e', text: '#ABCDEF', font: 'modern' },
    announcement: 'a'.repeat(199),
    footer: 'Thank you for shopping with us.',
  })
  // The first 12 of the 15 photos are taken before "bad" is dropped, which leaves 11. The gallery
  // gets a new id because the hero already holds "intro".
  expect(design.sections.slice(0, 3)).toMatchObject([
    { id: 'intro', title: '', link: '#catalog', image: '', eyebrow: '', note: 'stays' },
    { id: expect.stringMatching(/^s_/), images: Array(11).fill('/a.png'), columns: 6, padding: 12.5 },
    { background: '' },
  ])
  // Of 49 entries two have no usable type, and the other 47 are cut to 40, each with an id of its
  // own.
  expect(new Set(design.sections.map(({ id }) => id)).size).toBe(40)
  expect(JSON.stringify(normalizeShopDesign(design))).toBe(JSON.stringify(design))
  expect(chosen({ ...createSection(), imageFit: 'url(//evil.lk)' }, 'imageFit')).toBe('cover')
})

test('a shop without a design starts from the first template, and two sections change places', () => {
  // The second and fifth templates have one section more, the story text.
  expect(SHOP_TEMPLATES.map(({ id }) => buildTemplateDesign(id).sections.length)).toEqual([5, 6, 5, 5, 6, 5])
  // Version 1 is not read as a design, so the first template is built instead.
  const design = designOrDefault({ version: 1 }, { business_name: 'Perera' })
  const [hero, links, products] = design.sections
  expect(hero).toMatchObject({ eyebrow: 'Perera', link: '#catalog' })
  expect(moveSection(design, hero?.id ?? '', 2).sections.slice(0, 3)).toEqual([products, links, hero])
  // There is no place above the first section, so the very same object comes back.
  expect(moveSection(design, hero?.id ?? '', -1)).toBe(design)
})

test('links are made of visible products, each once', () => {
  const products = [
    { category_id: 7, category_name: 'Old', tags: '["b", "a"]' },
    { category_id: '7', category_name: 'New', tags: '[broken' },
    { category_id: 8, category_name: 'Hidden', tags: ['c'], shopfront_published: false },
  ]
  // The unpublished category 8 is missing, and the number 7 and the text "7" are one category.
  expect(buildCollectionGroups(products, 'category')).toEqual([{ id: '7', name: 'New' }])
  expect(buildCollectionGroups(products, 'tag').map(({ name }) => name)).toEqual(['a', 'b'])
})
