/*
 * Tests that hashing and checking secrets give the right answer, and that nobody can hold up
 * others by asking often, waiting long or hanging up. Most of the tests start many requests at
 * once and judge by the order in which they are answered, not by time.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { askFor } from '../database/askers'
import { askersOf } from '../http/addressLimit'
import { testServer } from '../testing'
import { hashSecret, isPasswordOf, matchesSecret, NOBODY, setPassword } from './passwords'
import { newPerson } from './testing'

test('the right secret is known again, and whoever asks for many holds up nobody else', async () => {
  const stored = await hashSecret('open sesame')
  expect(await Promise.all([stored, 'no hash'].map(hash => matchesSecret('open sesame', hash)))).toEqual([
    true,
    false,
  ])
  let answered = 0
  const tries = Array.from({ length: 20 }, async () => {
    await matchesSecret('guess', NOBODY)
    answered += 1
  })
  // Something else takes its ten turns meanwhile.
  for (let turn = 0; turn < 10; turn += 1) await setImmediate()
  // Were the hashes made on the main thread, the loop above could not get its turns before they
  // were done.
  expect(answered).toBeLessThan(20)
  await Promise.all(tries)
})

test('whoever is signed in waits for two strangers at most, and nobody for those who have left', async () => {
  const answered: string[] = []
  const ask = async (who: string, ...asker: Parameters<typeof matchesSecret>[2][]) => {
    await matchesSecret('guess', NOBODY, ...asker)
    answered.push(who)
  }
  // Looks like a request whose connection has ended. It is refused when its turn comes, so `ask`
  // throws before it notes an answer.
  const gone = { socket: { destroyed: true } }
  await Promise.allSettled([
    ...Array.from({ length: 5 }, () => ask('stranger')),
    ask('nobody any more', gone),
    ask('staff', 'signed in'),
  ])
  // Two strangers may be ahead in the thread's queue, so he comes third at the latest: index 2.
  expect(answered.indexOf('staff')).toBeLessThan(3)
  // Five strangers and the staff member. The one who has left is missing.
  expect(answered).toHaveLength(6)
})

test('whoever has thousands of secrets hashed waits for his own', async () => {
  const answered: string[] = []
  const ask = (who: string, asker?: 'signed in') =>
    askFor(asker ? [who] : askersOf({ ip: who, session: null }), async () => {
      await hashSecret('1234', asker)
      answered.push(who)
    })
  await Promise.all([
    ...Array.from({ length: 10 }, () => ask('founder 1', 'signed in')),
    // Networks of one line.
    ...Array.from({ length: 10 }, (_, number) => ask(`2001:db8:7:${10 + number}00::1`)),
    ask('founder 2', 'signed in'),
    ask('203.0.113.7'),
  ])
  // Twenty requests were made before these two. By order of arrival they would be answered last,
  // but the turns go round among the askers.
  for (const who of ['founder 2', '203.0.113.7']) expect(answered.indexOf(who)).toBeLessThan(6)
})

test('sign-ins that wait for an account under change hold up nobody else', async () => {
  const server = await testServer()
  const { database } = server
  const [{ person: changed }, { person: other }] = [await newPerson(server), await newPerson(server)]
  for (const { id } of [changed, other]) await setPassword(database, id, await hashSecret('secret'))
  const signIn = (id: number, line: number) =>
    isPasswordOf(database, id, 'secret', { ip: `203.0.113.${line}` })
  let waiting: Promise<boolean>[] = []
  await database.transaction(async tx => {
    // Reading the hash passes this lock, but the update in `countTry` waits for it. The three
    // therefore wait after their hashing, when they no longer hold a turn.
    await tx.query('select from passwords where person_id = $1 for update', [changed.id])
    waiting = [1, 2, 3].map(line => signIn(changed.id, line))
    // Has to be awaited inside the transaction, while the others still wait.
    expect(await signIn(other.id, 4)).toBe(true)
  })
  expect(await Promise.all(waiting)).toEqual([true, true, true])
})

test('whoever hangs up before his turn has guessed nothing', async () => {
  const server = await testServer()
  const { database } = server
  const { person } = await newPerson(server)
  await setPassword(database, person.id, await hashSecret('secret'))
  const signIn = (destroyed: boolean) =>
    isPasswordOf(database, person.id, 'secret', { ip: '203.0.113.7', socket: { destroyed } })
  // One more than the ten misses allowed: had they counted, the sign-in below would be refused.
  for (let tries = 0; tries < 11; tries++) await expect(signIn(true)).rejects.toThrow()
  expect(await signIn(false)).toBe(true)
})
