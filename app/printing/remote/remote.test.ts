/*
 * Tests the remote print path without a network or a printer. The real sender logic and the real
 * receiver are joined by a fake road that drops or delays messages, and fake timers make the
 * waiting instant. Further tests check which printer is offered to others, that printer bytes
 * survive their encoding, and that product names stay plain text on labels.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { NO_ANSWER } from '../dispatch/printResult'
import type { Printer } from '../printers/printer'
import { awaitAnswer, type Exchange } from './awaitAnswer'
import { type Host, offeredPrinter } from './offeredPrinters'
import { ACK, ASK, decodeRelayCommands, encodeRelayCommands, TAKEN, WITHDRAW } from './printJob'
import { productLabelZpl } from './productLabel'
import { jobReceiver } from './receiveJobs'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

interface Road {
  /** The first message of each of these kinds is lost. */
  lost?: string[]
  job?: object
  printsInMs?: number
  fault?: string
  /** It hears everything, but only when somebody wakes it up. */
  sleepsForMs?: number
}

/** A sender and a printing device, joined by a road that loses messages. */
async function exchange({ lost = [], job, printsInMs = 500, fault, sleepsForMs = 0 }: Road) {
  // Shared by both directions. `delete` is true only the first time, so one message of a kind is
  // lost and the next gets through.
  const toLose = new Set(lost)
  // Replaced once `awaitAnswer` listens. That is soon enough, since the receiver first awaits its
  // claim and so cannot answer before.
  let hear: Parameters<Exchange['listen']>[0] = () => {}
  let prints = 0
  const receive = jobReceiver({
    userId: 7,
    branchId: 2,
    deviceId: 'till',
    claim: async () => true,
    async execute({ withdrawn }) {
      // Gives a withdrawal that arrives in the same moment as the job the chance to abort it
      // before the print is counted.
      await new Promise(resolve => setTimeout(resolve))
      withdrawn?.throwIfAborted()
      prints += 1
      await new Promise(resolve => setTimeout(resolve, printsInMs))
      if (fault) throw new Error(fault)
    },
    answer: (action, answer) => toLose.delete(action) || hear(action, answer),
  })
  // The fields of `job` come last, so a case can address another person, device or branch.
  const data = { target_user_id: 7, target_device_id: 'till', branch_id: 2, sender_user_id: 8, ...job }
  const start = Date.now()
  const deliver = (action: string) => void receive({ action, entity_id: 'job', data })
  const send = (action: string) => {
    if (toLose.delete(action)) return
    // A sleeping device gets everything at its waking, in the order sent: with 20 seconds of
    // sleep, the job, its repeats and then the withdrawal of second 7.
    const sleepsOn = start + sleepsForMs - Date.now()
    if (sleepsOn > 0) setTimeout(deliver, sleepsOn, action)
    else deliver(action)
  }

  send('print_receipt')
  const ended = awaitAnswer({
    kib: 1,
    timeoutMs: 45_000,
    sendAgain: () => send('print_receipt'),
    ask: () => send(ASK),
    withdraw: () => send(WITHDRAW),
    listen(listener) {
      hear = listener
      return () => {}
    },
  }).then(answer => ({
    ok: answer?.ok,
    message: answer?.message,
    seconds: Math.floor((Date.now() - start) / 1000),
  }))
  // Runs past the limit of 45 seconds and past the late waking, so a print that comes after the
  // sender gave up would be counted too.
  await vi.advanceTimersByTimeAsync(60_000)
  return { ...(await ended), prints }
}

/**
 * Nobody answers, so the sender gives up after 7000 ms plus 100 ms for its one KiB, which rounds
 * down to 7 seconds.
 */
const ignored = { prints: 0, ok: undefined, seconds: 7 }

// The seconds follow from the sender's timers. A lost job is repeated after 2100 ms and printed
// 500 ms later, hence 2. When only the acknowledgement is lost, the question at 2000 ms fetches
// it, hence 2 again.
test.each<[string, Road, object]>([
  ['nothing is lost', {}, { prints: 1, ok: true, seconds: 0 }],
  ['the job is lost', { lost: ['print_receipt'] }, { prints: 1, ok: true, seconds: 2 }],
  ['the acknowledgement is lost', { lost: [ACK] }, { prints: 1, ok: true, seconds: 2 }],
  ['both answers are lost', { lost: [TAKEN, ACK] }, { prints: 1, ok: true, seconds: 2 }],
  ['the printer is slow', { lost: [TAKEN], printsInMs: 30_000 }, { prints: 1, ok: true, seconds: 30 }],
  ['the printer never ends', { printsInMs: 100_000 }, { prints: 1, message: NO_ANSWER, seconds: 45 }],
  ['it has no paper', { lost: [ACK], fault: 'No paper' }, { prints: 1, ok: false, message: 'No paper' }],
  ['the device wakes up later', { sleepsForMs: 20_000 }, { prints: 0, ok: undefined, seconds: 7 }],
  ['it is for another device', { job: { target_device_id: 'phone' } }, ignored],
  ['it is for another person', { job: { target_user_id: 9 } }, ignored],
  ['it is for another branch', { job: { branch_id: 3 } }, ignored],
])('a job prints at most once, and its sender soon knows, when %s', async (_, road, outcome) => {
  expect(await exchange(road)).toMatchObject(outcome)
})

const printer = (id: string, type: string, status?: string): Printer => ({
  id,
  type,
  status,
  name: id,
  localId: null,
  connection: '',
  role: id === 'labels' ? 'barcode' : 'receipt',
  isDefault: false,
})
/**
 * The order counts: without a choice the first ready printer of the role is taken. The network
 * printer has no status, so it is offered only when chosen.
 */
const PRINTERS = [
  printer('usb', 'usb', 'connected'),
  printer('unplugged', 'usb', 'not_connected'),
  printer('labels', 'usb', 'connected'),
  printer('lan', 'network'),
  printer('off', 'android', 'not_connected'),
  printer('on', 'android', 'connected'),
  printer('queue', 'windows', 'connected'),
]

test.each<[Host, string | null, string | undefined]>([
  ['web', null, 'usb'],
  ['web', 'lan', 'lan'],
  ['web', 'unplugged', undefined],
  ['web', 'remote:7', 'usb'],
  ['android', null, 'on'],
  ['android', 'off', undefined],
  ['windows', null, undefined],
  ['windows', 'queue', 'queue'],
])('on %s with the choice %s, others may print on %s', (host, choice, id) => {
  expect(offeredPrinter(PRINTERS, 'receipt', choice, host)?.id).toBe(id)
})

test('every byte of a slip survives the way', () => {
  const bytes = Uint8Array.from({ length: 256 }, (_, index) => index)
  expect(decodeRelayCommands(encodeRelayCommands(bytes))).toEqual(bytes)
  // These bytes were not wrapped in UTF-8: 0xfa cannot occur there, so strict decoding fails and
  // the plain Base64 bytes are returned.
  expect(decodeRelayCommands('G3AAGfo=')).toEqual(Uint8Array.of(0x1b, 0x70, 0, 0x19, 0xfa))
  expect(decodeRelayCommands('no base64!')).toBeNull()
})

test("a product's name gives a label printer no orders, and 99 copies are the most", () => {
  const zpl = productLabelZpl({ productName: 'A^XZ~JR_', price: 50, quantity: 150 }) ?? ''
  expect(zpl).toContain('^FH^FDA_5EXZ_7EJR_5F^FS')
  // Each label ends with one `^XZ`. Were the name not escaped, its own would be counted as well
  // and give 198.
  expect(zpl.match(/\^XZ/g)).toHaveLength(99)
})
