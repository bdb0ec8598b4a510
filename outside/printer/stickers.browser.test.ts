/*
 * Runs sticker printing from the stored products to the fake USB printer and checks that the
 * labels, the waiting counts and the batch history agree. Products wait with a sticker count; a
 * run prints them in every chosen design, takes the printed stickers off the count and records a
 * batch. The tests disturb this with runs at the same time, failing writes, a printer that stops
 * halfway and failing reads. Toasts are collected in told, and one abort signal per test ends the
 * listener and the automatic watcher.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, person, shop, signIn } from '../../app/auth/testing'
import { saveTemplateV2 } from '../../app/data/labels/templateStore'
import { invalidateProductsCache } from '../../app/data/products/productCache'
import { productRow, storeProducts } from '../../app/data/products/testing'
import { getBatchHistoryLocal } from '../../app/data/stickers/batchHistory'
import { getPendingBarcodeProducts } from '../../app/data/stickers/pendingStickers'
import { recallBatchLocal } from '../../app/data/stickers/stickerWrites'
import { onAppEvent } from '../../app/foundation/events'
import { buildV2LabelQueue } from '../../app/printing/labels/engine/queue'
import { watchStickers } from '../../app/printing/labels/jobs/automatic/watchStickers'
import { printLabelQueue } from '../../app/printing/labels/jobs/printLabels'
import { printSelectedLabels, reprintBatch } from '../../app/printing/labels/jobs/printRuns'
import { storeChoice } from '../../app/printing/printers/printerChoice'
import { addPrinter, getAllLocalPrinters } from '../../app/printing/printers/printerRegistry'
import { withoutOfflineDB } from '../../app/storage/testing'
import { syncService } from '../../app/sync/service/syncService'
import { markInitialDone } from '../../app/sync/stream/streamState'
import { createDefaultTemplateV2 } from '../../common/labels/factories'
import { installUsbPrinter } from './usbPrinter'

const design = { ...createDefaultTemplateV2(), id: 'one', print_protocol: 'zpl_latin' }
const waiting = (id: number, count: number, fields = {}) =>
  productRow(id, { barcode_sticker_status: 'pending', barcode_sticker_count: count, ...fields })
const pending = async () => (await getPendingBarcodeProducts()).map(one => [one.id, one.sticker_count])
const printAll = async (designs = [design]) => printSelectedLabels(await getPendingBarcodeProducts(), designs)
/** The product of every label that came out. */
const labels = () =>
  new TextDecoder().decode(Uint8Array.from(window.usbPrinter.jobs.flat())).match(/Product \d/g) ?? []
const PATIENT = { timeout: 10_000 }

let told: string[] = []
let running = new AbortController()

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  invalidateProductsCache()
  installUsbPrinter()
  await addPrinter({
    printer_name: 'Labels',
    printer_type: 'usb',
    connection_string: 'USB-04B8-0202',
    is_barcode_printer: true,
  })
  // The choice is stored by id, which exists only once the printer has been added.
  storeChoice('barcode', (await getAllLocalPrinters())[0]?.id ?? null)
  await storeProducts(waiting(1, 2))
  told = []
  running = new AbortController()
  // onAppEvent returns its unsubscriber, which runs on abort; afterEach thereby stops this
  // listener together with a watcher given the same signal.
  running.signal.onabort = onAppEvent('appToast', ({ message }) => told.push(message))
})
afterEach(() => running.abort())

test('two runs at once print each sticker once, in every design, and a reprint moves it to a new batch', async () => {
  const designs = [design, { ...design, id: 'two' }]
  // Either run may win, hence the sort; the other one must find nothing left to print and return
  // false.
  expect((await Promise.all([printAll(designs), printAll(designs)])).sort()).toEqual([false, true])
  // Two stickers in two designs make four labels, while the batch counts two stickers.
  expect(labels()).toHaveLength(4)
  const [batch] = await getBatchHistoryLocal()
  expect(batch).toMatchObject({ total_stickers: 2 })

  // Gives the product five new waiting stickers, to show that a reprint leaves them alone.
  await storeProducts(waiting(1, 5))
  expect(await reprintBatch(batch?.batch_number ?? '', [], new Map([['1', 1]]))).toBe(true)
  // One sticker again in both designs adds two labels to the four, although no designs are passed.
  expect(labels()).toHaveLength(6)
  const [reprint, ...older] = await getBatchHistoryLocal()
  // The history now holds only the new batch; the one it was reprinted from is gone.
  expect([reprint, older]).toMatchObject([{ total_stickers: 1 }, []])
  expect(await pending()).toEqual([['1', 5]])
  await recallBatchLocal(['1'], reprint?.batch_number ?? '')
  // Recalling the reprint puts its one sticker back: 5 + 1 = 6.
  expect(await pending()).toEqual([['1', 6]])
})

test.each([
  { failures: 1, says: /^Printed 2 stickers/, left: [] },
  {
    failures: 2,
    says: /^The labels were printed, but the sticker counts could not be saved/,
    left: [['1', 2]],
  },
])('counts whose saving fails $failures time(s) after the print', async ({ failures, says, left }) => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  // Only the first one or two writes throw, after which put works again. One failure is made good
  // by another try; two leave the count at 2 although both labels are out, and the toast has to
  // say so.
  for (let failure = 0; failure < failures; failure++) {
    put.mockImplementationOnce(() => {
      throw new Error('The disk is full')
    })
  }
  await printAll()
  put.mockRestore()
  expect(labels()).toHaveLength(2)
  expect(told.at(-1)).toMatch(says)
  expect(await pending()).toEqual(left)
})

test('a printer that stops between two batches leaves the rest waiting, and only that', async () => {
  const queue = buildV2LabelQueue(await getPendingBarcodeProducts(), [design])
  // The fault is set after the first batch of one label. The next attempt to claim the printer
  // throws, so the second label never reaches it.
  const onBatchPrinted = () => {
    window.usbPrinter.fault = 'held'
  }
  await expect(printLabelQueue(queue, 'Shop', { batchSize: 1, onBatchPrinted })).rejects.toMatchObject({
    printed: [{ labels: 1, stickers: 1 }],
    remainingLabels: 1,
  })
  expect(labels()).toHaveLength(1)
  // The first sticker was taken off the count before the error came, so printing again yields only
  // the missing one.
  expect(await pending()).toEqual([['1', 1]])
})

test('a code that only the server knows is fetched, and designs of two modes print nothing', async () => {
  vi.spyOn(syncService, 'syncNow').mockResolvedValue()
  // Only product 2 has a route here; product 3 stays without a code and is skipped by name.
  fakeServer().routes['products/2'] = () => ({ body: { id: 2, item_code: 'P2' } })
  await storeProducts(waiting(2, 1, { item_code: '' }), waiting(3, 1, { item_code: '' }))
  await printAll([design, { ...design, id: 'two', print_protocol: 'zpl_image' }])
  expect(told).toContain('Selected templates use different send modes. Print one mode at a time.')
  await printAll()
  // The list covers both runs, so it also proves that the mixed designs printed nothing.
  expect(labels()).toEqual(['Product 1', 'Product 1', 'Product 2'])
  expect(told).toContain('Skipped 1 item(s). Product 3: no item code yet')
})

test('after a failed read, automatic printing takes nothing for new but what comes next', async () => {
  const user = person(shop)
  fakeServer()
  await saveTemplateV2({ ...design, id: undefined })
  await markInitialDone(user, 1, { since: '2026-01-01T00:00:00', cursor_id: 0 })
  watchStickers(user, running.signal)
  // Serves as the sticker count of product 2 and grows with each delivery, so that no two are
  // alike.
  let id = 1
  /** Deliveries until one is printed: when the watcher has had its first look, nothing tells. */
  const deliver = async () => {
    const count = labels().length
    // Stores product 2 again every 1.5 seconds until a new label appears, because a delivery
    // before the watcher's first look counts as old stock and isn't printed.
    await vi.waitUntil(
      async () => labels().length > count || (await storeProducts(waiting(2, ++id)).then(() => false)),
      {
        ...PATIENT,
        interval: 1_500,
      },
    )
    // Waits until the count is settled as well, so that this run can't reach into the next step.
    await expect.poll(pending, PATIENT).not.toContainEqual(['2', expect.anything()])
  }
  await deliver()

  const failure = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Makes index reads throw while writes still work: product 3 gets stored, but the watcher can't
  // see it arrive.
  const reading = vi.spyOn(IDBIndex.prototype, 'getAll').mockImplementation(() => {
    throw new Error('The disk is busy')
  })
  await storeProducts(waiting(3, 4))
  await vi.waitUntil(
    () => failure.mock.calls.some(([what]) => what === '[auto-print] load products:'),
    PATIENT,
  )
  reading.mockRestore()
  await deliver()
  // Product 1 waited from the start and product 3 came during the failure; neither may be taken
  // for new once reading works again.
  expect(new Set(labels())).toEqual(new Set(['Product 2']))
}, 60_000)
