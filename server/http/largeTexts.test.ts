/*
 * Sends texts through a real fastify parser that hands them to readInTurn, and counts how many
 * requests are open at once. The handler holds all of them until the small text arrives, so the
 * test would hang if that one had to wait for the large ones.
 */
import fastify from 'fastify'
import { expect, onTestFinished, test } from 'vitest'
import { readInTurn } from './largeTexts'

test('large texts wait for each other, also when many send them, and small ones pass', async () => {
  const app = fastify({ trustProxy: true })
  onTestFinished(() => app.close())
  const inTurn = readInTurn(app)
  app.removeContentTypeParser('application/json')
  app.addContentTypeParser('application/json', { parseAs: 'buffer' }, (request, body: Buffer, done) =>
    inTurn(request, body, text => done(null, text)),
  )
  const answered: number[] = []
  let open = 0
  let most = 0
  let pass = () => {}
  const passed = new Promise<void>(resolve => (pass = resolve))
  app.post('/', async ({ body }) => {
    most = Math.max(most, ++open)
    if ((body as Buffer).length === 5) pass()
    await passed
    open -= 1
    answered.push((body as Buffer).length)
    // A turn must also end with a failed answer, or the remaining large texts would not all be
    // answered.
    if (answered.length === 2) throw new Error('one that fails')
    return 'stored'
  })
  const send = (length: number, sender: number) =>
    app.inject({
      method: 'POST',
      url: '/',
      headers: { 'content-type': 'application/json', 'x-forwarded-for': `10.0.0.${sender}` },
      payload: ','.repeat(length),
    })
  // 20,000 commas are more than the 10,000 parts that pass at once, so two are open and four wait.
  const large = Array.from({ length: 6 }, (_, sender) => send(20_000, sender))
  await expect.poll(() => open).toBe(2)
  await Promise.all([...large, send(5, 7)])
  // Two large texts and the small one.
  expect(most).toBe(3)
  expect(answered).toHaveLength(7)
})
