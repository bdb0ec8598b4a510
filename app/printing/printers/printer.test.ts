/*
 * Sends stored rows through `ownPrinterRows` and `toPrinters` with no database behind them.
 */
import { expect, test } from 'vitest'
import { ownPrinterRows, type PrinterRow, toPrinters } from './printer'

const row = (printer_name: string, fields: object = {}): PrinterRow => ({
  pk: printer_name,
  local_id: printer_name,
  created_by: 7,
  printer_name,
  printer_type: 'usb',
  connection_string: 'USB-04B8-0202',
  ...fields,
})

test('a person sees the own active printers once each, the default first', () => {
  // The third Counter has no server id and goes by its name, which was seen before, so it is
  // dropped; the first two have different server ids and both stay. "attic" comes before "Counter"
  // because sorting ignores case, and its owner is found under `createdBy`, as text.
  const rows = [
    row('Counter', { server_id: 3 }),
    row('Counter', { server_id: 4, is_barcode_printer: 't' }),
    row('Counter'),
    row('attic', { createdBy: '7', created_by: undefined }),
    row('Till 2', { is_default: '1', paper_width: 58 }),
    row('Off', { is_active: 0 }),
    row('Of another person', { created_by: 8 }),
  ]
  expect(toPrinters(ownPrinterRows(rows, 7))).toMatchObject([
    { id: 'Till 2', isDefault: true, paperWidth: 58 },
    { id: 'attic', localId: 'attic' },
    { id: '3', localId: 'Counter', role: 'receipt' },
    { id: '4', role: 'barcode' },
  ])
})

test('screens get a text for the type of a printer that was stored without one', () => {
  const untyped = { ...row('Old'), printer_type: null } as unknown as PrinterRow
  expect(toPrinters([untyped])).toMatchObject([{ name: 'Old', type: '' }])
})
