/*
 * Tries the printer registry and the receipt choice against the browser's storage: adding,
 * removing, passing on the default, and finding the road for a receipt. The browser claims to be
 * offline in each test, so that changes stay in the outbox, where the tests compare them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { chosenReceiptPrinter } from './chosenReceiptPrinter'
import { storeChoice } from './printerChoice'
import { addPrinter, forgetPrinter, getAllLocalPrinters, setDefaultPrinter } from './printerRegistry'

const usb = (printer_name: string, fields: object = {}) => ({
  printer_name,
  printer_type: 'usb',
  connection_string: 'USB-04B8-0202',
  ...fields,
})
/**
 * Rows of person 7 count as the signed-in person's own; a row of person 8 does not.
 */
const known = (id: number, name: string, fields: object = {}) =>
  row('pos_v3_printers', id, { ...usb(name), created_by: 7, ...fields })
/**
 * The star marks the default, and the order is the one that screens get.
 */
const list = async () =>
  (await getAllLocalPrinters()).map(({ name, isDefault }) => name + (isDefault ? '*' : ''))

beforeEach(async () => {
  await withoutOfflineDB()
  localStorage.clear()
  signIn()
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
})

test('a printer that the server never saw comes and goes without a trace', async () => {
  // The space and the tab are cleaned off before saving, so the next "Counter" meets an equal
  // name.
  await addPrinter(usb(' Counter\t'))
  const [printer] = await getAllLocalPrinters()
  expect(printer).toMatchObject({ name: 'Counter', role: 'receipt' })
  await expect(addPrinter(usb('Counter'))).rejects.toThrow(
    'Printer "Counter" already exists. Please use a different name.',
  )
  // Names are compared with their case, so this is another printer.
  await addPrinter(usb('counter'))
  expect((await contents()).outbox).toMatchObject([
    { action: 'create', local_id: printer?.id, data: { printer_name: 'Counter', created_by: 7 } },
    { action: 'create' },
  ])
  // Neither creation was sent, so removing the printers must empty the outbox instead of adding
  // removals to it.
  for (const each of await getAllLocalPrinters()) await forgetPrinter(each)
  expect(await contents()).toMatchObject({ tables: [], outbox: [] })
})

test('one printer is the default, and another one inherits it', async () => {
  await fill({ tables: [known(1, 'B', { is_default: 1 }), known(2, 'A'), known(3, 'C')] })
  await setDefaultPrinter('3')
  expect(await list()).toEqual(['C*', 'A', 'B'])
  const { outbox } = await contents()
  // The old default loses its mark before the new one gets it.
  expect(outbox).toMatchObject([
    { entity_id: 1, data: { is_default: false } },
    { entity_id: 3, data: { is_default: true } },
  ])
  // Another device may have corrected the address meanwhile.
  for (const { data } of outbox) expect(data).not.toHaveProperty('connection_string')
  await expect(setDefaultPrinter('9')).rejects.toThrow('Printer not found')
  // The refused change has queued nothing.
  expect((await contents()).outbox).toHaveLength(2)
  // The first is C, the default. Its heir is B, the first row left in stored order, although A
  // comes first by name.
  const [first] = await getAllLocalPrinters()
  if (first) await forgetPrinter(first)
  expect(await list()).toEqual(['B*', 'A'])
})

// A saved printer answers to its server id and to its first id. Printer 2 is for labels, 3 belongs
// to somebody else and 4 does not exist; the barcode service is no road for receipts, and the
// dialog needs the Windows app.
test.each([
  ['1', { transport: 'usb', usbId: 'USB-04B8-0202', name: 'Counter', paperWidth: 58 }],
  ['first-id', { transport: 'usb', name: 'Counter' }],
  ['localhost:pos', { transport: 'localService', address: 'localhost:9753' }],
  ['2', null],
  ['3', null],
  ['4', null],
  ['localhost:barcode', null],
  ['web:print-dialog', null],
])('receipts go to the choice %s or nowhere', async (choice, printer) => {
  // Being the default does not help Counter: the choices that lead nowhere must still give null.
  const counter = known(1, 'Counter', { local_id: 'first-id', paper_width: '58', is_default: true })
  const labels = known(2, 'Labels', { is_barcode_printer: true })
  await fill({ tables: [counter, labels, known(3, 'Of another person', { created_by: 8 })] })
  storeChoice('receipt', choice)
  const chosen = await chosenReceiptPrinter()
  if (printer) expect(chosen).toMatchObject(printer)
  else expect(chosen).toBeNull()
})
