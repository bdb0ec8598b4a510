/*
 * Checks the label template routes through a test server: that a design survives the round trip
 * and stays within its branch, that a branch keeps a single default, and that count and size are
 * limited. Each test opens a new shop, so the designs of one never count towards the limits of
 * another.
 */
import { expect, test } from 'vitest'
import { createDefaultTemplateV2 } from '../../common/labels/factories'
import type { SavedTemplate } from '../../common/labels/template'
import { hire, newShop } from '../accounts/testing'
import { testServer } from '../testing'

const PATH = '/api/v1/barcode/templates-v2'

test('a design comes back as it was sent, to everybody in its branch and to nobody else', async () => {
  const server = await testServer()
  const { owner, businessId, branchId } = await newShop(server)
  const design = {
    ...createDefaultTemplateV2(),
    print_cells: [0, 2, 1],
    row_gap: null,
    logo: 'A'.repeat(7e6),
  }
  const first = (await owner.call('PUT', `${PATH}/a`, { ...design, _local_pending: true })).body
  // Compared as text, because `toEqual` would overlook a changed order of fields. `_local_pending`
  // must be gone as well.
  const { id, created_at, updated_at: _, ...kept } = first
  expect([id, JSON.stringify(kept) === JSON.stringify(design)]).toEqual(['a', true])

  const cashier = await hire(server, businessId, branchId, 'cashier')
  await cashier.call('POST', PATH, { id: 'a', template_name: 'Small', created_at: '2001-01-01' })
  // The second save replaced the design under the same id, but the `created_at` it sent gives way
  // to that of the row.
  expect((await owner.call('GET', PATH)).body).toMatchObject([{ template_name: 'Small', created_at }])
  expect(
    (await owner.call('PUT', `${PATH}/a`, { elements: [{ type: 'text_box', elements: 1 }] })).status,
  ).toBe(422)

  const other = await newShop(server)
  // For a stranger the design looks like one that does not exist. The owner's read afterwards
  // proves that his delete removed nothing.
  expect((await other.owner.call('GET', `${PATH}/a`)).status).toBe(204)
  expect((await other.owner.call('DELETE', `${PATH}/a`)).status).toBe(204)
  expect((await owner.call('GET', `${PATH}/a`)).status).toBe(200)
  await owner.call('DELETE', `${PATH}/a`)
  expect((await owner.call('GET', PATH)).body).toEqual([])
})

test('a branch has one default, also when several devices choose at once', async () => {
  const { owner } = await newShop(await testServer())
  const defaults = async () => {
    const templates: SavedTemplate[] = Object((await owner.call('GET', PATH)).body)
    return templates.filter(one => one.is_default).map(one => one.id)
  }
  const saves = await Promise.all([...'abcd'].map(id => owner.call('POST', PATH, { id, is_default: true })))
  expect(saves.map(save => save.status)).toEqual([200, 200, 200, 200])
  // Which of the four wins depends on who comes last, so only the number is certain.
  expect(await defaults()).toHaveLength(1)

  await owner.call('POST', `${PATH}/b/set-default`)
  expect((await owner.call('POST', `${PATH}/gone/set-default`)).status).toBe(404)
  // The failed choice had already cleared the default, so `b` is still there only because the
  // transaction was undone.
  expect(await defaults()).toEqual(['b'])
})

test('a branch has room for many designs, though not for any number or size', async () => {
  const server = await testServer()
  const { owner, businessId, branchId } = await newShop(server)
  const save = async (id: string, letters = 1) =>
    (await owner.call('PUT', `${PATH}/${id}`, { logo: 'A'.repeat(letters) })).status
  // Also an edit, and one that is sent again.
  const large = ['a', 'b', 'b', 'c', 'd']
  const answers = []
  for (const id of large) answers.push(await save(id, id === 'd' ? 1 : 7e6))
  // `a` and `b` take 14 of 16 million bytes. Sending `b` again does not count it twice, `c` would
  // make 21 million, and the tiny `d` still fits.
  expect(answers).toEqual([200, 200, 200, 409, 200])
  await owner.call('DELETE', `${PATH}/a`)
  expect(await save('c', 7e6)).toBe(200)

  await server.database.query(
    `insert into label_templates select $1, $2, 'more ' || number, '{}', false from generate_series(1, 497) number`,
    [businessId, branchId],
  )
  // `b`, `c`, `d` and the 497 make 500: a new design is refused, while `d` sees only 499 others.
  expect([await save('e'), await save('d')]).toEqual([409, 200])
})
