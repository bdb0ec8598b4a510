/*
 * Checks limitJson by calling the function it gives, without a server. Sessions and addresses are
 * made up, and texts are built to reach chosen bounds, of a minute or of a day. What is sent adds
 * up inside one limit, so the order of calls decides the results.
 */
import type { FastifyInstance } from 'fastify'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Session } from '../accounts/sessions'
import { limitJson } from './jsonLimit'

/**
 * Starts with nothing spent. Whatever is hooked on to the app runs when the test ends, so this
 * must be called inside a test.
 */
function openLimit() {
  const app = { addHook: (_name: string, close: () => void) => onTestFinished(close) }
  return limitJson(app as unknown as FastifyInstance)
}

test('strangers of many networks of a line send no more large texts than those of one, and others do not wait for them', () => {
  const mayBeRead = openLimit()
  const sends = (bytes: number, sign: string, line = 1) =>
    Array.from({ length: 10 }, (_, network) =>
      mayBeRead(
        { session: undefined, ip: `2001:db8:${line}:${network}00::1` } as never,
        Buffer.alloc(bytes, sign),
      ),
    ).filter(Boolean).length
  // Three texts make 297,000 of the 300,000 parts that a line has. Letters count by length,
  // 3,900,000 / 32 = 121,875 parts, which no longer fit. Five parts are below 20 and count as a
  // sign-in.
  expect(sends(99_000, ',')).toBe(3)
  expect(sends(3_900_000, 'a')).toBe(0)
  expect(sends(5, ',')).toBe(10)
  expect(sends(99_000, ',', 2)).toBe(3)
})

test('a person sends two of the longest texts a minute, however few parts they have, and bills beside them', () => {
  const mayBeRead = openLimit()
  const session = { businessId: 1, person: { id: 1 } } as Session
  const sends = (bytes: number) => mayBeRead({ session, ip: '10.0.0.1' }, Buffer.alloc(bytes, 'x'))
  // 60,000,000 / 32 = 1,875,000 parts, so two fit in 4,000,000. The last has 6250, below the
  // 40,000 of bulk, and counts as sales.
  expect([60e6, 60e6, 60e6, 200_000].map(sends)).toEqual([true, true, false, true])
})

test('nobody fills the disk in a night, also not with accounts for his staff', { timeout: 180_000 }, () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const mayBeRead = openLimit()
  function sends(id: number, founder_id: number | null, text = Buffer.alloc(100e6)): boolean {
    const session = { businessId: id, person: { id, founder_id } } as Session
    // The bound of a minute must be free again, or it would refuse before that of the day.
    vi.advanceTimersByTime(60_000)
    return mayBeRead({ session, ip: '10.0.0.1' }, text)
  }
  function countSent(id: number, founder_id: number | null): number {
    let count = 0
    while (sends(id, founder_id)) count++
    return count
  }
  // A text counts double for its sender, so 12 × 200 MB fill his 2.4 GB. For the founder it counts
  // once: he and one of his staff fill that together.
  expect([countSent(1, null), countSent(2, 1), countSent(3, 1), sends(4, null)]).toEqual([12, 12, 0, true])
  // Each is a row, however little it says.
  const emptyLines = Buffer.alloc(30_000, '{}')
  // 15,000 objects at 700 bytes, and the text itself, are 10,530,000 bytes, doubled 21,060,000:
  // 113 fit in a day.
  expect(Array.from({ length: 400 }, () => sends(5, null, emptyLines)).at(-1)).toBe(false)
  // So may be a request that says nothing.
  for (let count = 0; count < 113; count++) sends(6, null, emptyLines)
  const session = { businessId: 6, person: { id: 6 } } as Session
  // The 113 texts leave 20,220,000 bytes, and a request without a text takes 2 × 700.
  const asks = Array.from({ length: 20_000 }, () => mayBeRead({ session, ip: '10.0.0.1' }))
  expect([asks[0], asks.at(-1)]).toEqual([true, false])
})

test('whoever sends all that he may keeps neither colleagues, neighbours nor sign-ins in his network away', () => {
  const mayBeRead = openLimit()
  const sends = (parts: number, id?: number, businessId = id) => {
    const session = id ? ({ businessId, person: { id } } as Session) : null
    return mayBeRead({ session, ip: '10.0.0.1' }, Buffer.alloc(parts, ','))
  }
  const flood = (parts: number, id?: number) => Array.from({ length: 1000 }, () => sends(parts, id)).at(-1)
  // 9000 parts count fourfold for the person, who is stopped after 111 texts, with about a quarter
  // of his business's share spent. Texts of 499 parts use up their network's share but not the
  // line's, which counts from 500.
  expect([flood(9000, 1), flood(499)]).toEqual([false, false])
  expect([sends(9000, 2, 1), sends(9000, 3), sends(5)]).toEqual([true, true, true])
})

test('an owner can end what his staff do, also once they have sent all that his shops may', () => {
  const mayBeRead = openLimit()
  const sends = (id: number, text: Buffer) => {
    const session = { businessId: 1, person: { id, founder_id: id === 1 ? null : 1 } } as Session
    return mayBeRead({ session, ip: '10.0.0.1' }, text)
  }
  const emptyLines = Buffer.alloc(59_700, '{}')
  for (const cashier of [2, 3, 4, 5]) while (sends(cashier, emptyLines));
  const dismissal = Buffer.from('{"is_active":false}')
  // The cashiers have spent what is counted for their founder together. isFounder lets the owner
  // past that, though not past his own share.
  expect([sends(6, dismissal), sends(1, dismissal)]).toEqual([false, true])
})

test('what is new to whoever reads a text counts far more than records that are alike', () => {
  const session = { businessId: 1, person: { id: 1 } } as Session
  // Each value needs a new limit: the first two take about 2,000,000 parts each, and together
  // would pass 4,000,000.
  const isRead = (value: unknown) =>
    openLimit()({ session, ip: '10.0.0.1' }, Buffer.from(JSON.stringify(value, null, 1)))
  const list = (count: number, nameOf: (n: number, place: number) => string, names = 50) =>
    Array.from({ length: count }, (_, n) =>
      Object.fromEntries(Array.from({ length: names }, (_, place) => [nameOf(n, place), 1])),
    )
  // The second has 95,000 shapes beyond the usual 5000, at 20 parts each. The third reaches the
  // end of counting at 250,000 shapes, which is 4,900,000 parts. The last has only two shapes, but
  // 300,000 names that are numbers.
  const lists = [
    list(40_000, (_, place) => `name ${place}`),
    list(1, (_, place) => `row ${place}`, 100_000),
    list(1, (_, place) => `row ${place}`, 300_000),
    list(6000, (n, place) => `"${n} ${place}"`),
    // Few names, in ever new orders.
    list(100_000, (n, place) => `name ${(Math.imul(n + 1, 2654435761 + place * 40503) >>> 8) % 97}`, 10),
    list(150_000, (_, place) => `${1022 + place}`, 2),
  ]
  expect(lists.map(isRead)).toEqual([true, true, false, false, false, false])
})

test('of many long texts that come at one moment only the first are counted', () => {
  const mayBeRead = openLimit()
  const session = { businessId: 1, person: { id: 1 } } as Session
  const text = Buffer.alloc(24e6, '{')
  const begun = performance.now()
  // Counting stops just past 4,000,000 of the 24,000,000 braces, so no text is read beyond about a
  // sixth.
  for (let n = 0; n < 50; n++) expect(mayBeRead({ session, ip: '10.0.0.1' }, text)).toBe(false)
  expect(performance.now() - begun).toBeLessThan(5000)
})
