/*
 * Posts multipart forms to a bare fastify app that has takeTextForms, and compares the status
 * codes on both sides of its limits.
 */
import fastify from 'fastify'
import { expect, onTestFinished, test } from 'vitest'
import { takeTextForms } from './textForms'

test('a form is small, and so is what stands between its fields: it is looked for at every place', async () => {
  const app = fastify()
  onTestFinished(() => app.close())
  takeTextForms(app)
  app.post('/', async ({ body }) => body)
  const send = async (boundary: string, value: string) => {
    const payload = `--${boundary}\r\ncontent-disposition: form-data; name="name"\r\n\r\n${value}\r\n--${boundary}--\r\n`
    const headers = { 'content-type': `multipart/form-data; boundary=${boundary}` }
    return (await app.inject({ method: 'POST', url: '/', headers, payload })).statusCode
  }
  // A boundary of 70 characters is the longest that is taken, so 71 give 400. A value of a million
  // bytes is over the body limit of 100,000 and gives 413.
  expect([
    await send('a'.repeat(70), 'Asha'),
    await send('a'.repeat(71), 'Asha'),
    await send('a', 'x'.repeat(1e6)),
  ]).toEqual([200, 400, 413])
})
