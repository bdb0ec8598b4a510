/*
 * Runs the import routes on a test server, from upload to deletion. A shared helper sets up a shop
 * with shortcuts for uploading, claiming a row, reporting a receipt and reading the results, and
 * the tests combine these with other people, shops and roles. Most steps build on the state that
 * earlier ones left, above all on the revision number that an answer returns, so their order
 * within a test matters.
 */
import { randomBytes } from 'node:crypto'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { expect, onTestFinished, test, vi } from 'vitest'
import { IMPORTS_PATH } from '../../common/imports/catalog'
import { addPhoto, openSheet, PHOTO, supplierWorkbook } from '../../common/imports/workbook/testing'
import { createPushService } from '../../outside/pushService'
import { findMembership, joinBusiness } from '../accounts/people'
import { hire, newShop } from '../accounts/testing'
import { askFor } from '../database/askers'
import { countFile } from '../http/fileAllowance'
import type { Ground } from '../http/ground'
import { writeRecords } from '../records/write'
import { testServer } from '../testing'
import { runWorkbookJob } from './workbookJobs'

/**
 * Rows start at sheet row 2, so the kettle is "Load:2" and the lamp "Load:3". Columns G, H and J
 * hold different numbers on purpose: switching the quantity column then changes the result
 * visibly.
 */
const LIST = await supplierWorkbook(
  [
    { B: 'A10', D: 'Kettle', G: 100, H: 30, J: 9999, Q: 45000, R: 90000, S: 'P/CBM' },
    { B: 'A2', D: 'Lamp', G: 10, J: 500 },
  ],
  sheet => addPhoto(sheet, 2),
)

/**
 * Opens a new server and shop for the calling test, so counts, claims and revisions do not carry
 * over between tests. `outside` replaces parts of the server's surroundings, such as the push
 * service.
 */
async function importingShop(outside: Partial<Ground> = {}) {
  const server = await testServer({}, outside)
  const shop = await newShop(server)
  const place = { business_id: shop.businessId, branch_id: shop.branchId }
  const at = (path: string, more = '') =>
    `${IMPORTS_PATH}${path}?business_id=${shop.businessId}&branch_id=${shop.branchId}${more}`
  const authorization = `Bearer ${shop.owner.token}`
  const { call } = shop.owner

  // `inject` takes raw bytes, so a Response encodes the form first. Its content type has to be
  // passed on as well, because it names the boundary between the parts.
  async function upload(bytes: Uint8Array, fileId = 'list', state = {}, by = shop.owner) {
    const form = new FormData()
    form.set('metadata', JSON.stringify({ state }))
    form.set('file', new File([new Uint8Array(bytes)], 'March.xlsx'))
    const encoded = new Response(form)
    const headers = {
      authorization: `Bearer ${by.token}`,
      'content-type': encoded.headers.get('content-type') ?? '',
    }
    const payload = Buffer.from(await encoded.arrayBuffer())
    const answer = await server.app.inject({ method: 'POST', url: at(`/${fileId}`), headers, payload })
    return { status: answer.statusCode, body: answer.json() }
  }
  // Reports goods as received for the kettle. The token serves as both receipt id and claim, so
  // sending the same token again means the same receipt.
  const receive = (token: string, quantity: number) => {
    const receipt = { id: token, shared_claim: token, quantity, ...place, product_local_id: 'kettle' }
    return call('PUT', at('/list/state'), { progress: { 'Load:2': { receipts: [receipt] } } })
  }
  // Asks for 40 kettles under a token. `revision` is what the device claims to have seen of the
  // list, and tests pass an old one to be refused.
  const claim = (token: string, revision: number, by = shop.owner, mode = 'stock') =>
    by.call('POST', at('/list/claim'), {
      row_id: 'Load:2',
      quantity: 40,
      token,
      revision,
      destination: place,
      mode,
    })
  // Takes the raw payload, since photos and workbooks are binary and not JSON.
  const bytesOf = async (url: string) =>
    (await server.app.inject({ url, headers: { authorization } })).rawPayload
  const rows = async (query = '', by = shop.owner) => (await by.call('GET', at('/rows', query))).body
  return { server, ...shop, at, call, upload, receive, claim, bytesOf, rows }
}

test('a workbook counts for what it unpacks into beside it', async () => {
  const other = await importingShop()
  // Random bytes hardly compress, so the photo counts about 3 MB as it comes and 3 MB again
  // unpacked. These 6 MB exceed the 5 MB that the count below leaves before 5e9.
  const photos = zipSync({ ...unzipSync(LIST), 'xl/media/image9.png': randomBytes(3e6) })
  countFile(other.owner.person, 5e9 - 5e6)
  expect((await other.upload(photos)).status).toBe(429)

  const { owner, upload } = await importingShop()
  // Ten million zeros compress to less than 1 MB, so the size as sent would still fit. What
  // refuses it is the unpacked size.
  const bomb = zipSync({ ...unzipSync(LIST), 'xl/media/image9.png': new Uint8Array(10e6) })
  countFile(owner.person, 5e9 - 5e6)
  // The plain list is refused as well: what the first upload unpacked into stays counted although
  // that upload failed.
  expect([bomb.length < 1e6, (await upload(bomb)).status, (await upload(LIST)).status]).toEqual([
    true,
    429,
    429,
  ])
})

test('whoever asks for a list over and over has it read once at a time', async () => {
  const { server, at, call, upload } = await importingShop()
  await upload(LIST)
  // Kept before the spy takes its place. Calling `server.database.query` inside the spy would call
  // the spy again without end.
  const ask = server.database.query
  let [reading, most] = [0, 0]
  // The query for the state is recognised by a piece of its SQL. `reading` rises before the query
  // starts and falls once it ends, also on failure, so `most` holds the highest number running at
  // once.
  const spy = vi.spyOn(server.database, 'query').mockImplementation(async (sql, params) => {
    const isState = sql.includes('as raised')
    if (isState) most = Math.max(most, ++reading)
    return ask(sql, params).finally(() => isState && reading--) as Promise<never[]>
  })
  onTestFinished(() => spy.mockRestore())
  // Ten requests of one person start together. They must run one after another, and still be
  // answered with 200.
  const answers = await Promise.all(Array.from({ length: 10 }, () => call('GET', at('/list/state'))))
  expect([most, ...new Set(answers.map(({ status }) => status))]).toEqual([1, 200])
})

test('a shared list shows its rows, photos and balance, with the code that the product got later', async () => {
  const { at, call, upload, receive, bytesOf, rows } = await importingShop()
  // `rowRates` and `__sharedDirty` are not in the form for changes, so they have to be missing
  // from the state that comes back.
  const { body } = await upload(LIST, 'list', { exchangeRate: '60', rowRates: {}, __sharedDirty: true })
  // Only the first item says by which column the clearance goes, and the second must show the same cost everywhere.
  const columnMapping = expect.objectContaining({ clearanceTotal: 'Q', clearanceBasis: 'S' })
  const nothingYet = { progress: {}, sourceQuantities: {} }
  expect(body.state).toEqual({ exchangeRate: '60', columnMapping, resetHistory: false, ...nothingYet })
  expect((await call('GET', at('/catalog'))).body.files).toMatchObject([{ name: 'March.xlsx', items: 2 }])
  expect((await bytesOf(at('/list/image', '&path=xl/media/image1.png'))).toString('base64')).toBe(PHOTO)
  expect((await call('GET', at('/list/worksheet', '&sheet=Load'))).body.rows[2].values[3]).toBe('Lamp')

  // The second report carries the same receipt id, so nothing changes and the revision must stay
  // as it was.
  const { revision } = (await receive('first', 40)).body
  expect((await receive('first', 40)).body.revision).toBe(revision)
  // The receipt above already names the local id "kettle", but the product is created just now.
  // Its code must still reach the receipt.
  const kettle = { entity: 'product', action: 'create', local_id: 'kettle', data: { product_name: 'Kettle' } }
  await call('POST', '/api/v1/sync/push', { changes: [kettle] })
  // A2 sorts before A10 because numbers in codes are compared by value. The kettle has 100 - 40 =
  // 60 left and is the one row with a history.
  const listed = await rows()
  expect(listed).toMatchObject({
    rows: [{ code: 'A2' }, { remaining: 60 }],
    totals: { items: 2, history: 1 },
    next: null,
  })
  // The search finds the row by the code of the product, though the list itself calls it A10.
  const code = listed.rows[1].progress.receipts[0].item_code
  expect((await rows(`&view=history&q=${code}`)).rows).toMatchObject([{ code: 'A10' }])
  const sheet = await openSheet(await bytesOf(at('/list/workbook')))
  // T holds what was imported, U what is left and V the product code.
  expect(['T2', 'U2', 'V2'].map(ref => sheet.getCell(ref).value)).toEqual([40, 60, code])

  // A slip in the mapping is undone by choosing again; only receipts raise a quantity.
  await call('PUT', at('/list/state'), {
    columnMapping: { quantity: 'J' },
    sourceQuantities: { 'Load:3': 500 },
  })
  // The 500 comes from the lamp's column J. The `sourceQuantities` sent along are dropped, or the
  // lamp would keep 500 after the switch back to G, where 10 is expected.
  expect((await rows()).rows[0].remaining).toBe(500)
  // More came than the chosen column lists, though less than the usual one.
  await call('PUT', at('/list/state'), { columnMapping: { quantity: 'H' } })
  // Column H lists 30 kettles, but 40 came. The quantity is shown as 40, and the remainder stops
  // at 0 instead of falling to -10.
  expect((await rows('&view=history')).rows).toMatchObject([{ quantity: 40, remaining: 0 }])
  const raised = await openSheet(await bytesOf(at('/list/workbook')))
  expect(['T2', 'U2'].map(ref => raised.getCell(ref).value)).toEqual([40, 0])
  await call('PUT', at('/list/state'), { columnMapping: { quantity: 'G' } })
  // Back on column G the kettle lists 100. With 40 + 80 = 120 received, the quantity is raised to
  // 120 and nothing is left, so the lamp alone remains among the items.
  expect((await receive('second', 80)).body.state.sourceQuantities).toEqual({ 'Load:2': 120 })
  expect((await rows()).rows).toMatchObject([{ code: 'A2', remaining: 10 }])
})

test('a row is claimed by one device at a time, and only by one that has seen its receipts', async () => {
  const { server, businessId, branchId, owner, at, call, upload, receive, claim, rows } =
    await importingShop()
  const admin = await hire(server, businessId, branchId, 'admin')
  const { revision } = (await upload(LIST)).body
  // The owner of the first shop is no member of this second one, so he may read the list but not
  // choose that shop as destination.
  const elsewhere = await newShop(server)
  const destination = { business_id: elsewhere.businessId, branch_id: elsewhere.branchId }
  const foreign = { row_id: 'Load:2', quantity: 1, token: 'foreign', revision, destination, mode: 'create' }
  expect((await call('POST', at('/list/claim'), foreign)).status).toBe(403)

  // The three claims race with the same revision, and which one wins is open. That is why the
  // statuses are sorted and the winning token is looked up afterwards.
  const pressed = await Promise.all(['a', 'b', 'c'].map(token => claim(token, revision)))
  expect(pressed.map(({ status }) => status).sort()).toEqual([200, 409, 409])
  const token = pressed.find(({ status }) => status === 200)?.body.token
  expect((await claim('late', revision, admin)).body.detail).toMatch(
    `${owner.person.username} is importing this item`,
  )
  // The holder may repeat his claim with the same token, as a device does when an answer got lost.
  expect((await claim(token, revision)).status).toBe(200)
  // A claimed row shows as pending to others, not to the person who holds the claim.
  expect([(await rows()).rows[1].pending, (await rows('', admin)).rows[1].pending]).toEqual([false, true])

  // The receipt settles the claim and raises the revision. "late" still sends the old one and gets
  // a 409 although the row is free again.
  const seen = (await receive(token, 40)).body.revision
  expect((await claim('late', revision, admin)).status).toBe(409)
  // `seen` is current, and the next claim passes with it. The difference is the mode: a row with a
  // receipt can be added to, but not create a product a second time.
  expect((await claim('twin', seen, admin, 'create')).status).toBe(409)
  expect((await claim('more', seen, admin)).status).toBe(200)
  // Once "more" is released, the owner can claim with the same `seen`: neither claiming nor
  // releasing has raised the revision.
  await admin.call('POST', at('/list/release'), { row_id: 'Load:2', token: 'more' })
  expect((await claim('again', seen)).status).toBe(200)
  // Removing the row raises the revision by one. The claim below sends the new number, so it is
  // refused for the removal and not for being out of date.
  await call('PUT', at('/list/state'), { progress: { 'Load:2': { removed: true } } })
  expect((await claim('gone', seen + 1)).body.detail).toContain('was removed')
})

test('a deleted list comes back without its history, as one file for all devices', async () => {
  const { at, call, upload, receive, bytesOf, rows } = await importingShop()
  await upload(LIST)
  const { revision, state } = (await receive('first', 40)).body
  // Saved before the deletion, so the workbook uploaded later carries the balance of 40 received
  // and 60 left.
  const withBalance = await bytesOf(at('/list/workbook'))
  // One revision behind means that the device has not seen the last receipt, so the deletion is
  // refused.
  expect((await call('DELETE', at('/list', `&revision=${revision - 1}`))).status).toBe(409)
  expect((await call('DELETE', at('/list', `&revision=${revision}`))).status).toBe(200)

  // Both uploads send the deleted id at the same moment. They must end in one new file, and the
  // old receipt in `state` must not come back with it.
  const [one, other] = await Promise.all([upload(withBalance, 'list', state), upload(withBalance)])
  expect(one.body.file.fileId).not.toBe('list')
  expect(other.body.file.fileId).toBe(one.body.file.fileId)
  expect(one.body.state).toMatchObject({ resetHistory: true, progress: {}, sourceQuantities: {} })
  // The full 100 are open again, although the workbook itself says 60.
  expect((await rows()).rows[1]).toMatchObject({ remaining: 100, importProgress: null })
})

test('owners hear who has deleted a list of which something was still to come', async () => {
  const service = createPushService()
  const { server, businessId, branchId, owner, at, call, upload, receive } = await importingShop({
    fetchPublic: service.take,
  })
  const phone = service.newBrowser()
  await owner.call('POST', '/api/v1/notifications/subscribe', phone.subscription)
  const by = await hire(server, businessId, branchId, 'admin')
  // Deletes with the id and revision of an earlier answer, so a test can repeat a deletion with
  // outdated values.
  const remove = async ({ body }: Awaited<ReturnType<typeof upload>>, who = by) =>
    who.call('DELETE', at(`/${body.file.fileId}`, `&revision=${body.revision}`))

  // His own, and one that is done with.
  expect((await remove(await upload(LIST, 'his'), owner)).status).toBe(200)
  const come = (id: string, quantity: number) => ({ receipts: [{ id, quantity }] })
  // These receipts cover the whole list, 100 kettles and 10 lamps. Nothing is left and nothing was
  // removed, so the owner is not told.
  const done = { 'Load:2': come('kettles', 100), 'Load:3': come('lamps', 10) }
  await upload(LIST, 'done')
  expect((await remove(await call('PUT', at('/done/state'), { progress: done }))).status).toBe(200)
  // No item is still to come here either, but two were removed by hand, and that is enough for a
  // message.
  const removed = { 'Load:2': { removed: true }, 'Load:3': { removed: true } }
  await upload(LIST, 'removed')
  await remove(await by.call('PUT', at('/removed/state'), { progress: removed }))
  await upload(LIST)
  // The kettles are complete and the lamps are not, which gives "1 of 2". The second deletion
  // finds no file and must not send another message.
  const half = await receive('first', 100)
  expect((await remove(half)).status).toBe(200)
  expect((await remove(half)).status).toBe(404)
  const told = (left: string) => ({
    title: 'Load list deleted',
    body: `March.xlsx · ${left} · by ${by.person.username}`,
    url: '?page=productImport',
  })
  // The messages may arrive after the answer to the deletion, hence the polling. The comparison
  // also checks the length of the list, so a third message would fail it.
  await expect
    .poll(() => phone.messages, { timeout: 15_000 })
    .toMatchObject([
      told('0 of 2 items still to come · 2 removed before'),
      told('1 of 2 items still to come'),
    ])
})

test('who may see costs and not add products sees the lists, but neither imports, adds nor deletes one', async () => {
  const { server, businessId, branchId, at, upload, claim, rows } = await importingShop()
  const { revision } = (await upload(LIST)).body
  const staff = await hire(server, businessId, branchId, 'cashier')
  const { id = 0 } = (await findMembership(server.database, businessId, staff.person.id)) ?? {}
  // Sends the given actions as the cashier's granted rights for products. Without arguments it
  // sends an empty list.
  const grant = (...actions: string[]) => {
    const items = actions.map(action => ({ module: 'products', action, is_granted: true }))
    return writeRecords(server.database, businessId, records =>
      records.update('user_permissions', { business_id: businessId, id }, { items }),
    )
  }
  await grant()
  // Without a right to see costs the answer holds no rows or no `rows` key at all, and both count
  // as empty.
  expect((await rows('', staff)).rows ?? []).toEqual([])
  expect((await staff.call('GET', at('/list/workbook'))).status).toBeGreaterThan(400)
  await grant('view_supply_summary')
  // Seeing costs opens the list for reading, yet importing, adding and deleting stay refused. The
  // two rows are still shown.
  expect((await claim('his', revision, staff)).status).toBe(403)
  expect((await upload(LIST, 'other', {}, staff)).status).toBe(403)
  expect((await staff.call('DELETE', at('/list', `&revision=${revision}`))).status).toBe(403)
  expect((await rows('', staff)).rows).toHaveLength(2)

  const put = (entry: object) =>
    staff.call('PUT', at('/list/state'), { progress: { 'Load:2': entry } }).then(({ status }) => status)
  // Two ways to change the balance without the right to add: removing a row, and reporting a
  // receipt for a claim that was never made.
  expect(await put({ removed: true })).toBe(403)
  expect(await put({ receipts: [{ id: 'invented', shared_claim: 'invented', quantity: 100 }] })).toBe(403)
  // Booked while he still had the right.
  await grant('add')
  expect((await claim('his', revision, staff)).status).toBe(200)
  // The right is gone again, but the claim was made while it lasted, so its receipt is accepted
  // and leaves 100 - 40 = 60.
  await grant()
  expect(await put({ receipts: [{ id: 'his', shared_claim: 'his', quantity: 40 }] })).toBe(200)
  expect((await rows()).rows[1].remaining).toBe(60)
})

test('the lists of another business are open only to somebody who may import there', async () => {
  const { server, businessId, branchId, at, upload } = await importingShop()
  await upload(LIST)
  // He owns a shop of his own, where he may import. What the test varies is his role in the
  // business that has the list.
  const { owner, ...own } = await newShop(server)
  const destination = { business_id: own.businessId, branch_id: own.branchId }
  const claim = { row_id: 'Load:2', quantity: 1, token: 'his', destination, mode: 'create' }
  const join = (role: 'cashier' | 'admin') =>
    writeRecords(server.database, businessId, records =>
      joinBusiness(records, owner.person, { business_id: businessId, branch_id: branchId, role, grants: [] }),
    )
  // The order matters for the comparisons below: files, rows, then the statuses for list,
  // worksheet and claim, and last the file name that a change answers with.
  const seen = async () => [
    (await owner.call('GET', at('/catalog'))).body.files.length,
    (await owner.call('GET', at('/rows'))).body.rows.length,
    (await owner.call('GET', at(''))).status,
    (await owner.call('GET', at('/list/worksheet', '&sheet=Load'))).status,
    (await owner.call('POST', at('/list/claim'), claim)).status,
    (await owner.call('PUT', at('/list/state'), {})).body.file?.name,
  ]
  // As a cashier he gets empty collections from the catalog and the rows, which cover whatever he
  // can reach, but a 403 where he names the list directly.
  await join('cashier')
  expect(await seen()).toEqual([0, 0, 403, 403, 403, undefined])
  await join('admin')
  expect(await seen()).toEqual([1, 2, 200, 200, 200, 'March.xlsx'])
})

test('a list has room for its receipts, and not for whatever somebody puts into them', async () => {
  const { call, at, upload, claim, receive, rows } = await importingShop()
  await upload(LIST)
  const fill = async (id: string) => {
    // Receipts keep unknown keys, so the note of nine million characters is stored. One such
    // receipt fits, and a second one is too much.
    const receipts = [{ id, quantity: 1, note: 'x'.repeat(9e6) }]
    return (await call('PUT', at('/list/state'), { progress: { 'Load:3': { receipts } } })).status
  }
  // Taken before the list is filled. The claim below still has to fail with 413, for want of room,
  // and not with a conflict.
  const { revision } = (await receive('early', 1)).body
  expect([await fill('one'), await fill('two')]).toEqual([200, 413])
  // No goods are booked for which there would be no receipt; what was claimed before gets its own.
  expect((await claim('late', revision)).status).toBe(413)
  // A small receipt is accepted even now. With the early one it makes 1 + 39 = 40, which leaves 60
  // kettles.
  expect((await receive('good', 39)).status).toBe(200)
  expect((await rows()).rows).toMatchObject([{ code: 'A2' }, { remaining: 60 }])
})

test('hostile files and ids are refused in one sentence, and the server goes on', async () => {
  const { server, at, call, upload } = await importingShop()
  // Packs the list again with one part added or replaced. The low compression level keeps the
  // large parts quick.
  const withPart = (path: string, bytes: Uint8Array) =>
    zipSync({ ...unzipSync(LIST), [path]: bytes }, { level: 1 })
  const zeros = new Uint8Array(33 * 1024 * 1024)
  const liar = Buffer.from(withPart('xl/sharedStrings.xml', zeros))
  // The last mention of the name is in the zip's central directory. There the unpacked size stands
  // 22 bytes before the name, so the part now claims to hold 100 bytes instead of 33 MB.
  liar.writeUInt32LE(100, liar.lastIndexOf('xl/sharedStrings.xml') - 22)
  // 2000 rows of 30,000 characters come to 60 million characters, though equal text packs into
  // little. The next workbook has a single overlong cell instead.
  const echo = await supplierWorkbook(Array(2000).fill({ B: 'A', D: 'x'.repeat(30_000) }))
  const endless = await supplierWorkbook([{ B: 'A', D: 'x'.repeat(150_000) }])
  const refused: [Uint8Array, string][] = [
    [withPart('xl/sharedStrings.xml', zeros), 'Workbook XML is too large to process safely on this device.'],
    [withPart('xl/media/big.png', zeros), 'This workbook is too large when unpacked.'],
    [liar, 'The workbook contains invalid XML.'],
    [echo, 'Workbook XML is too large to process safely on this device.'],
    [endless, 'Workbook XML is too large to process safely on this device.'],
    [withPart('xl/../../evil.sh', strToU8('x')), 'The workbook contains an unsafe file path.'],
    [strToU8('<html>'), 'Choose an Excel .xlsx workbook. Old .xls files must be saved as .xlsx first.'],
    [new Uint8Array(80 * 1024 * 1024 + 1), 'Choose an XLSX file smaller than 80 MB.'],
  ]
  // One after another on the same server, and the plain upload further down shows that it still
  // works after them.
  for (const [bytes, detail] of refused)
    expect((await upload(bytes)).body).toEqual({ success: false, detail })
  // All that a form says beside its file is read like any other request.
  const progress = Object.fromEntries(Array.from({ length: 50_000 }, (_, row) => [row, {}]))
  expect((await upload(LIST, 'list', { progress })).body.detail).toBe(
    'This list is too long to be sent at once.',
  )
  // The encoded slash becomes a real one after the route is matched, so the check of the id sees
  // "../list".
  expect((await upload(LIST, '..%2Flist')).body.detail).toBe('This is not the id of an uploaded file.')
  expect((await upload(LIST)).status).toBe(200)
  // Photos are looked up by their exact stored name and not on a disk, so such paths just match
  // nothing.
  for (const path of ['xl/media/../workbook.xml', '../../etc/passwd'])
    expect((await call('GET', at('/list/image', `&path=${path}`))).body.detail).toBe(
      'This workbook has no such photo.',
    )

  const stranger = await newShop(server)
  // Naming his own business passes the membership check, but the list is not stored under that
  // business, hence 404 and not 403.
  const asHisOwn = `${IMPORTS_PATH}/list/workbook?business_id=${stranger.businessId}&branch_id=${stranger.branchId}`
  expect((await stranger.owner.call('GET', at('/list/workbook'))).body.detail).toBe(
    'You do not have access to this business.',
  )
  expect((await stranger.owner.call('GET', asHisOwn)).status).toBe(404)
  expect((await stranger.owner.call('GET', at('/rows'))).body.rows).toEqual([])
})

test('workbooks of one founder wait for each other, whichever business they are of', async () => {
  const ended: string[] = []
  // The path leads to no file, so the job fails. The error is swallowed because just the order of
  // ending counts.
  const read = (founder: string) =>
    askFor([founder], () => runWorkbookJob('read', { path: '/none', isReset: false }))
      .catch(() => {})
      .then(() => ended.push(founder))
  await Promise.all(['one', 'one', 'one', 'other'].map(read))
  // "other" is started last but waits for nobody, so it must end before the third "one", which has
  // two ahead of it.
  expect(ended.at(-1)).toBe('one')
})
