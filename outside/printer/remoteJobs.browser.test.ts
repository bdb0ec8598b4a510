/*
 * Follows print jobs from the sending device over a mocked relay to the receiving one and back.
 * The mocked sendRelayChange hands each message to two receivers, which claim and execute it
 * against the fake USB printer and answer through an app event, on which the sender's result
 * depends. The tests then read the printer's bytes to see what came out and how often. The later
 * ones look at which device a job is addressed to, and at the claim that keeps two windows from
 * printing the same job.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer } from '../../app/auth/testing'
import { openShop, syncedLine, syncedSale } from '../../app/data/sales/testing'
import { getOrCreatePosDeviceId } from '../../app/foundation/device'
import { emitAppEvent } from '../../app/foundation/events'
import { type PrintableBill, printBillReceipt } from '../../app/printing/dispatch/printBillReceipt'
import { sendCashOpen } from '../../app/printing/dispatch/sendCashOpen'
import { sendLabel } from '../../app/printing/dispatch/sendLabel'
import { storeChoice } from '../../app/printing/printers/printerChoice'
import { addPrinter, getAllLocalPrinters } from '../../app/printing/printers/printerRegistry'
import { claimJob } from '../../app/printing/remote/claimJob'
import { executeRemotePrintJob } from '../../app/printing/remote/executeJob'
import {
  getOnlineBranchUsersWithPrinters,
  getRemotePrinterDeviceId,
} from '../../app/printing/remote/onlinePrinters'
import { jobReceiver } from '../../app/printing/remote/receiveJobs'
import { printExchangeToken } from '../../app/printing/slips/exchangeTokenSlip'
import { sendSalarySlip } from '../../app/printing/slips/salarySlip'
import { syncV3Client } from '../../app/sync/stream/client'
import { readEscPos } from './readEscPos'
import { installUsbPrinter } from './usbPrinter'

/**
 * Joins the bytes of all connections since the printer was installed, so counts add up over a
 * whole test.
 */
const paper = () => readEscPos(Uint8Array.from(window.usbPrinter.jobs.flat()))
const plugIn = (printer_name: string, is_barcode_printer: boolean) =>
  addPrinter({ printer_name, printer_type: 'usb', connection_string: 'USB-04B8-0202', is_barcode_printer })

// This page is both ends: it sends to person 7, and two of his windows hear it.
beforeEach(async () => {
  await openShop()
  installUsbPrinter()
  const users = [{ user_id: 7, receipt_device_ids: ['till'], barcode_device_ids: ['till'] }]
  fakeServer().routes['sync/online-users'] = () => ({ body: { users } })
  storeChoice('receipt', 'remote:7')
  storeChoice('barcode', 'remote:7:1')
  // Both receivers have the same device id and the same claimJob, as two windows of one browser
  // would; only the claim keeps a job from printing twice.
  const windows = [1, 2].map(() =>
    jobReceiver({
      userId: 7,
      branchId: null,
      deviceId: 'till',
      claim: claimJob,
      execute: executeRemotePrintJob,
      // The answer skips the network and is raised as the event that the sender's side of this
      // page hears.
      answer: (action, data) =>
        emitAppEvent('printCommandReceived', { action, entity_id: data.command_id, data }),
    }),
  )
  vi.spyOn(syncV3Client, 'ensureConnected').mockResolvedValue(true)
  vi.spyOn(syncV3Client, 'sendRelayChange').mockImplementation(message => {
    // The JSON round trip gives each window its own copy, with only what survives serialising. The
    // receivers are not awaited: true means that the relay took the message, not that it was
    // printed.
    for (const receive of windows) void receive(JSON.parse(JSON.stringify(message)))
    return true
  })
})
afterEach(() => vi.restoreAllMocks())

test("slips and the drawer's pulse come out once at the other device, and a failure there is told", async () => {
  // No printer has been added yet, so the job fails at the receiving end, and that reason has to
  // travel back to the sender.
  expect(await sendCashOpen()).toEqual({
    success: false,
    message: expect.stringContaining('Printer not connected'),
  })

  await plugIn('Counter', false)
  const token = {
    token_id: 'EX-1',
    token_number: '12',
    original_bill_number: 'AB12CD',
    products: [],
    amount: 50,
  }
  const results = await Promise.all([
    printExchangeToken(token),
    sendSalarySlip({ employeeName: 'Nimal' }),
    sendCashOpen(),
  ])
  expect(results).toEqual(Array(3).fill({ success: true, message: 'Sent to remote printer' }))
  const { slips, drawerPulses } = paper()
  // Three jobs reach two windows each. Without the claim there would be four slips and two pulses;
  // the pulse alone leaves no slip, since it has neither text nor dots.
  expect([slips.length, drawerPulses]).toEqual([2, 1])
  for (const words of ['#12 | Bill: AB12CD', 'Nimal'])
    expect(slips.map(({ text }) => text).join()).toContain(words)
})

test('a long run of labels arrives in order, chunk by chunk; one that cannot be cut prints nothing', async () => {
  await plugIn('Labels', true)
  const label = (number: number, size = 200_000) => `^XA^FDlabel ${number}${'.'.repeat(size)}^FS^XZ`
  // The first label would fit, but the oversized second one has to stop the run before anything is
  // sent. The exact list of labels further down proves it, because it covers this attempt too.
  expect(await sendLabel({ zpl: label(1) + label(2, 600_000) })).toMatchObject({
    message: expect.stringContaining('Label chunk 2 is too large'),
  })
  // Three labels of about 200,000 characters go out as two chunks, so one chunk carries two whole
  // labels.
  expect(await sendLabel({ zpl: label(1) + label(2) + label(3) })).toMatchObject({
    success: true,
    message: 'Sent 2 label chunks via V3 relay',
  })
  const printed = new TextDecoder().decode(Uint8Array.from(window.usbPrinter.jobs.flat()))
  expect(printed.match(/label \d/g)).toEqual(['label 1', 'label 2', 'label 3'])

  const relay = vi.mocked(syncV3Client.sendRelayChange)
  // Taken before the mock is replaced, as the new implementation calls the old one.
  const deliver = relay.getMockImplementation()
  // Lets through only messages whose page_index is missing or 0 and refuses later pages, so the
  // run breaks off after its first chunk. The message must then warn against printing everything
  // again.
  relay.mockImplementation(message => !message.data?.page_index && deliver?.(message) === true)
  expect(await sendLabel({ zpl: label(1) + label(2) + label(3) })).toEqual({
    success: false,
    message: expect.stringContaining('print only those that are missing'),
  })
})

test('a reprint says where it went, and that it went nowhere when the choice of a device is closed', async () => {
  await plugIn('Counter', false)
  const bill = { ...syncedSale(1), items: [syncedLine(1, 1)] } as PrintableBill // stored rows, as lists hand them over
  expect(await printBillReceipt(bill, { isAsked: true })).toMatchObject({ success: true, isRemote: true })
  expect(paper().slips).toHaveLength(1)

  // From here on the bill goes to the printer on this device instead of person 7.
  storeChoice('receipt', (await getAllLocalPrinters())[0]?.id ?? null)
  const requestDevice = () => Promise.reject(new DOMException('No device selected.', 'NotFoundError'))
  // No device is known any more, and the browser's chooser rejects with NotFoundError, as it does
  // when someone closes it without choosing.
  Object.assign(Reflect.get(navigator, 'usb'), { getDevices: async () => [], requestDevice })
  expect(await printBillReceipt(bill, { isAsked: true })).toMatchObject({
    success: false,
    message: 'Device selection cancelled. Print not sent.',
  })
})

test('of two tills with one login, each is offered the printer of the other', async () => {
  const devices = [
    { device_id: getOrCreatePosDeviceId(), printer_names: ['Here'], barcode_printer_names: ['Labels'] },
    { device_id: 'till', printer_names: ['There'], barcode_printer_names: [] },
  ]
  const receipt_device_ids = devices.map(({ device_id }) => device_id)
  const users = [{ user_id: 6, devices, receipt_device_ids, barcode_device_ids: [] }]
  fakeServer().routes['sync/online-users'] = () => ({ body: { users } })
  // The entry with this browser's own device id is left out, together with its label printer,
  // though both share a login.
  expect(await getOnlineBranchUsersWithPrinters({ forceRefresh: true })).toMatchObject([
    { printer_names: ['There'], barcode_printer_names: [] },
  ])
})

test("paper goes to the chosen one of a person's devices or nowhere, whichever came online last", async () => {
  const online = (...receipt_device_ids: string[]) => {
    const users = [{ user_id: 7, receipt_device_ids, barcode_device_ids: [] }]
    fakeServer().routes['sync/online-users'] = () => ({ body: { users } })
  }
  // Forces a fresh look, since the list of who is online changes between the calls.
  const target = () => getRemotePrinterDeviceId(7, 'receipt', { forceRefresh: true })
  storeChoice('receipt', 'remote:7:till')
  online('phone', 'till')
  expect(await target()).toBe('till')
  online('phone')
  // A choice that names a device doesn't fall back to another one of the same person; the result
  // is null even though the phone is online.
  expect(await target()).toBeNull()
  storeChoice('receipt', 'remote:7')
  // Without a device in the choice, the one that is online will do.
  expect(await target()).toBe('phone')
})

test('on plain http, too, one window prints a job', async () => {
  vi.spyOn(navigator, 'locks', 'get').mockReturnValue(undefined as unknown as LockManager) // as browsers have it there
  // Of two claims made at once exactly one wins, and the mark stays, so a later claim fails as
  // well.
  expect(await Promise.all([claimJob('a'), claimJob('a')])).toEqual([true, false])
  expect(await claimJob('a')).toBe(false)
  const claim = claimJob('b')
  // Another window had not seen the mark when it wrote its own.
  localStorage.setItem('v3_remote_print_done:b', `${Date.now()} another`)
  // The claim is still pending when the mark is overwritten. It may only succeed if the mark is
  // still its own when it settles.
  expect(await claim).toBe(false)
})
