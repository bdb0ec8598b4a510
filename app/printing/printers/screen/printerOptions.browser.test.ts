/*
 * Checks the offered options, the chosen one and the summary of the printer in use against made-up
 * surroundings. The helpers fill in defaults, so a test names just the fields it is about, and
 * comparing whole lists of labels checks order and wording at once. The print service and the
 * online staff are passed in as plain data; only the last test writes shared state.
 */
import { expect, test } from 'vitest'
import { aboutServer } from '../../../foundation/aboutServer'
import type { OnlinePrinterUser } from '../../remote/onlinePrinters'
import type { Printer } from '../printer'
import { chosenOption, printerInUse, printerOptions, type Surroundings } from './printerOptions'

/**
 * The name serves as the id too, so a choice can be written as `'Counter'`.
 */
const printer = (name: string, fields: Partial<Printer> = {}): Printer => ({
  id: name,
  localId: null,
  name,
  type: 'usb',
  connection: '',
  role: 'receipt',
  isDefault: false,
  status: 'connected',
  ...fields,
})
const around = (fields: Partial<Surroundings>): Surroundings => ({
  role: 'receipt',
  choice: null,
  printers: [],
  service: null,
  windowsPrinters: [],
  staff: [],
  ...fields,
})
const labels = (given: Surroundings) => printerOptions(given).map(({ label }) => label)
/**
 * With a receipt printer but no barcode printer, the helper is ready for one role and not for the
 * other.
 */
const online = { online: true, pos_printer: true, barcode_printer: false } as const

test('what can print now is offered first, and what cannot print at all never', () => {
  const printers = [
    printer('Unplugged', { status: 'not_connected' }),
    printer('Old', { type: 'bluetooth', status: undefined }),
    printer('Counter'),
    printer('Labels', { role: 'barcode' }),
  ]
  // `Unplugged` is given first but comes last, behind the ready printer and the helper. `Old` has
  // no way to print and is absent. With no choice made, there is no empty option either.
  expect(labels(around({ printers, service: online }))).toEqual([
    'Counter (USB) — connected',
    'Localhost POS (helper online)',
    'Unplugged (USB) — USB not connected',
  ])
  const barcode = around({ role: 'barcode', printers, service: online })
  expect(labels(barcode)).toEqual(['Labels (USB) — connected'])
  // The choice alone brings in two entries: the empty option to undo it, and the helper, which is
  // not ready for barcodes and was left out a line earlier.
  expect(labels({ ...barcode, choice: 'localhost:barcode' })).toEqual([
    '— Select —',
    'Labels (USB) — connected',
    'Localhost Barcode (helper offline)',
  ])
})

test("another person's printers are offered at each of his devices, and a chosen one stays when it has gone", () => {
  const at = (device_id: string, name: string) => ({
    device_id,
    printer_names: [],
    barcode_printer_names: [name],
  })
  // One person at two devices. A device counts for barcodes only while `barcode_device_ids` names
  // it, so taking `till` out of that list later puts the chosen printer offline.
  const nimal = {
    user_id: 7,
    full_name: 'Nimal',
    devices: [at('phone', 'Small'), at('till', 'Large')],
    barcode_device_ids: ['phone', 'till'],
  } as Partial<OnlinePrinterUser> as OnlinePrinterUser // nothing else is read for labels
  const given = around({ role: 'barcode', choice: 'remote:7:till', staff: [nimal] })
  const both = ['— Select —', 'Small — Nimal (remote)', 'Large — Nimal (remote)']
  expect(labels(given)).toEqual(both)
  expect(chosenOption(given)).toBe('remote:7:till')
  expect(printerInUse(given)).toMatchObject({ name: 'Large (remote) · Online', tone: 'good' })
  // Equal labels get the last four characters of the device id: `phone` adds `hone`, `till` adds
  // all of itself.
  const twins = { ...nimal, devices: [at('phone', 'Same'), at('till', 'Same')] }
  expect(labels({ ...given, staff: [twins] }).slice(1)).toEqual([
    'Same — Nimal (remote) · hone',
    'Same — Nimal (remote) · till',
  ])
  // Older choices name only the person, and perhaps a number.
  expect(chosenOption({ ...given, choice: 'remote:7:1' })).toBe('remote:7:phone')
  const withoutTill = { ...given, staff: [{ ...nimal, barcode_device_ids: ['phone'] }] }
  expect(labels(withoutTill)).toEqual([...both.slice(0, 2), 'Remote user 7 (offline)'])
  expect(printerInUse(withoutTill)).toMatchObject({ tone: 'bad' })
  // With nobody online the full name is unknown as well, so the label falls back to the id 7 from
  // the choice.
  expect(labels({ ...given, staff: [] })).toEqual(['— Select —', 'Remote user 7 (offline)'])
  expect(printerInUse({ ...given, staff: [] })).toMatchObject({
    name: 'Remote user 7 · Offline',
    tone: 'bad',
  })
})

test("a receipt printer can be given up again for this device's own dialog", () => {
  // `staff` is empty here, so the chosen printer counts as offline and still keeps its option.
  const chosen = around({ choice: 'remote:7:till' })
  expect(printerOptions(chosen)).toEqual([
    { value: '', label: 'Print dialog of this device' },
    { value: 'remote:7:till', label: 'Remote user 7 (offline)' },
  ])
})

// Each row pairs a choice with the fields its summary must at least have; others are ignored.
// `gone` matches no printer and reads like no choice at all.
test.each([
  [null, { name: 'Not set' }],
  ['gone', { name: 'Not set' }],
  ['Counter', { name: 'Counter (USB)', tone: 'good', note: 'Receipt printer connected' }],
  ['Unplugged', { tone: 'bad', note: 'Receipt printer not connected' }],
  ['localhost:pos', { name: 'Localhost POS', tone: 'good' }],
  ['Kitchen', { tone: 'bad', note: expect.stringContaining('sets NETWORK_PRINTERS') }],
])('the choice %s is in use as %j', (choice, shown) => {
  // The note expected for `Kitchen` speaks of a server setting, so what is known of the server is
  // fixed first.
  aboutServer.write({ network_printers: null })
  const printers = [
    printer('Counter'),
    printer('Unplugged', { status: 'not_connected' }),
    printer('Kitchen', { type: 'network', status: 'refused', connection: '192.168.1.50:9100' }),
  ]
  expect(printerInUse(around({ choice, printers, service: online }))).toMatchObject(shown)
})
