/*
 * Sends print jobs through the server's routes to a printer started for the test, and compares
 * what the printer received with what was sent. Each test builds its own shop through
 * shopWithPrinter, which allows exactly this printer unless the test overrides a setting. The last
 * test needs no server and checks the reading of the settings alone.
 */
import { expect, onTestFinished, test } from 'vitest'
import { NETWORK_PRINT_PATH, NETWORK_TEST_PATH } from '../../common/printers/networkPrinter'
import { startNetworkPrinter } from '../../outside/printer/networkPrinter'
import { type Caller, newShop } from '../accounts/testing'
import { readConfig } from '../config'
import { testServer } from '../testing'

async function shopWithPrinter(settings: Record<string, string> = {}) {
  const printer = await startNetworkPrinter()
  onTestFinished(printer.switchOff)
  // The settings come last, so a test can replace either default.
  const env = { NETWORK_PRINTERS: '127.0.0.1', NETWORK_PRINTER_PORTS: String(printer.port), ...settings }
  const server = await testServer({ printerNetwork: readConfig(env).printerNetwork })
  const { owner } = await newShop(server)
  const data = {
    printer_name: 'Kitchen',
    printer_type: 'network',
    connection_string: `localhost:${printer.port}`,
  }
  const changes = [{ entity: 'pos_v3_printer', action: 'create', local_id: 'kitchen', data }]
  const pushed = await owner.call('POST', '/api/v1/sync/push', { changes })
  const print = async (bytes: Buffer, printer_id: unknown = 'kitchen', caller: Caller = owner) =>
    (await caller.call('POST', NETWORK_PRINT_PATH, { printer_id, command: bytes.toString('base64') })).body
  return { server, owner, printer, print, printerId: pushed.body.new_ids.kitchen }
}

const JOB = Buffer.of(0x1b, 0x70, 0x00, 0x19, 0xfa)

test('jobs of several tills arrive whole and one after another, and a failure is told', async () => {
  const { printer, print, printerId } = await shopWithPrinter()
  // Two million bytes become 2,666,668 characters of base64, so the route has to take a body of
  // that size. The byte 0xfa is not valid UTF-8, so a job handled as text on the way would arrive
  // changed.
  const long = Buffer.alloc(2_000_000, 0xfa)
  const answers = await Promise.all([print(long), print(JOB, printerId), print(JOB)])
  expect(answers).toMatchObject([{ success: true }, { success: true }, { success: true }])
  // Polled, because an answer may arrive before the printer has recorded the job. The order of the
  // jobs is left open; mixed jobs would fail the comparisons below.
  await expect.poll(() => printer.jobs).toHaveLength(3)
  expect(printer.jobs.filter(job => job.equals(long))).toHaveLength(1)
  expect(printer.jobs.filter(job => job.equals(JOB))).toHaveLength(2)

  printer.fault = 'hangsUp'
  expect(await print(long)).toMatchObject({ success: false })
  printer.switchOff()
  expect(await print(JOB)).toEqual({ success: false, message: 'Printer is not reachable on this host/port' })
})

test.each([
  [{ NETWORK_PRINTERS: '' }, 'sets NETWORK_PRINTERS'],
  [{ NETWORK_PRINTERS: '192.168.1.0/24, 127.0.0.2' }, 'not among the printers'],
  [{ NETWORK_PRINTER_PORTS: '9100' }, 'no printer port'],
])('with %j nothing is called', async (settings, sentence) => {
  const { owner, printer, print } = await shopWithPrinter(settings)
  const refused = { success: false, message: expect.stringContaining(sentence) }
  expect(await print(JOB)).toEqual(refused)
  // The test route takes an address directly instead of a saved printer, and has to refuse it with
  // the same sentence.
  const unsaved = { connection_string: `127.0.0.1:${printer.port}`, command: JOB.toString('base64') }
  expect((await owner.call('POST', NETWORK_TEST_PATH, unsaved)).body).toEqual(refused)
  expect(printer.jobs).toEqual([])
})

test("a stranger cannot name a shop's printer", async () => {
  const { server, print, printerId } = await shopWithPrinter()
  const stranger = await newShop(server)
  // The printer is running and allowed by the settings, so the refusal comes from the shop to
  // which it belongs.
  expect(await print(JOB, printerId, stranger.owner)).toEqual({
    success: false,
    message: 'Printer not found',
  })
})

test.each(['8.8.8.8', '192.168.0.0/8', '169.254.169.254', 'printer'])(
  '%s is no network of a shop',
  address => {
    expect(() => readConfig({ NETWORK_PRINTERS: address })).toThrow('NETWORK_PRINTERS takes')
  },
)
