/*
 * Checks the helpers for branch links and access badges as plain functions, with tables that pair
 * each input with its expected result.
 */
import { expect, test } from 'vitest'
import { accessBadge, matchesAccessUser } from './branchAccess'
import { buildBranchProfilePayload, parseSocialLinks } from './branchProfile'

// The last four rows all end in '': a value that is not a string, text that is not JSON, JSON that
// holds null, and no value at all.
test.each([
  [{ facebook: ' https://fb.example/a ', other: 'x' }, 'https://fb.example/a'],
  ['{"facebook": "https://fb.example/a"}', 'https://fb.example/a'],
  ['{"facebook": 7}', ''],
  ['not json', ''],
  ['null', ''],
  [null, ''],
])('the links of a branch are read from %j', (stored, facebook) => {
  const links = parseSocialLinks(stored)
  expect(links).toMatchObject({ facebook, website: '' })
  // The count stays the same for each row: missing links are filled with '', and the unknown key
  // `other` is not taken over.
  expect(Object.keys(links)).toHaveLength(9)
})

test('only links that are filled in are sent, as whole addresses', () => {
  const fields = { branch_name: 'Kandy', email: '', phone: '', address: '', city: '', state: '' }
  const links = {
    ...parseSocialLinks(null),
    facebook: ' fb.example/a ',
    whatsapp: '077 123 4567',
    youtube: ' ',
  }
  // The facebook text is trimmed and, as a bare host with a path, gets its scheme. The whatsapp
  // number has no dot and stays as typed; the blank youtube entry is left out.
  expect(buildBranchProfilePayload(fields, links)).toEqual({
    ...fields,
    social_media_links: { facebook: 'https://fb.example/a', whatsapp: '077 123 4567' },
  })
  expect(buildBranchProfilePayload(fields, parseSocialLinks(null)).social_media_links).toEqual({})
})

const user = { user_id: 1, has_access: false, can_toggle: true, role: 'admin' }

test.each([
  [{ ...user, is_external: true, other_business_name: 'Galle Stores' }, 'From Galle Stores', 'No access'],
  [{ ...user, is_external: true }, 'Other business', 'No access'],
  [{ ...user, access_mode: 'all' }, 'All branches', 'All branches'],
  [{ ...user, access_mode: 'home' }, 'Home branch', 'Home branch'],
  [user, 'Shared', 'No access'],
])('%j is marked by how he may enter', (person, ticked, unticked) => {
  // The same record is asked both ways, as the tick changes some badges but not those of `all` and
  // `home`.
  expect([accessBadge(person, true), accessBadge(person, false)]).toEqual([ticked, unticked])
  expect(matchesAccessUser(person, ' ADMIN ')).toBe(true)
})
