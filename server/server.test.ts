/*
 * These tests run the whole server and look at what it does with odd, oversized, endless or broken
 * requests. Where the answer alone matters they use inject, which needs no network; where the fate
 * of the connection matters they listen on a port and write raw bytes to a socket. Limits are
 * mostly tested in pairs: the sender who goes too far is refused, and a neighbour or an ordinary
 * request still gets through.
 */
import { once } from 'node:events'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { connect as connectTo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PassThrough } from 'node:stream'
import { promisify } from 'node:util'
import pg from 'pg'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { DISPLAY_PATH } from '../common/display/media'
import { GATEWAY_PATH } from '../common/messages/gateway'
import { UPLOAD_ROUTES } from '../common/pictures/pictureKinds'
import { openSession } from './accounts/sessions'
import { type Caller, callerOf, newShop } from './accounts/testing'
import { readConfig } from './config'
import type { Database } from './database/database'
import { createServer } from './server'
import { sale } from './sync/push/testing'
import { testServer } from './testing'
import { serverWithRoutes } from './testingRoutes'
import { connect } from './testingSockets'

// Some tests silence console.error to read what was logged; without this the later ones would stay
// silent too.
afterEach(() => vi.restoreAllMocks())

test('the entry page answers at its addresses only, and files named by content are kept for ever', async () => {
  const applicationDir = await mkdtemp(join(tmpdir(), 'tavro-files-'))
  onTestFinished(() => rm(applicationDir, { recursive: true }))
  await mkdir(join(applicationDir, 'assets'))
  await writeFile(join(applicationDir, 'index.html'), '<title>Tavro</title>')
  await writeFile(join(applicationDir, 'assets/till-1a2b.js'), 'long')
  // The two files differ in content, so the body tells which of them was sent.
  await writeFile(join(applicationDir, 'assets/till-1a2b.js.br'), 'short')
  const { app } = await testServer({}, { applicationDir })

  // An encoded dot, a deeper address of the application and a query all lead to the same page.
  for (const url of [
    '/app/',
    '/app/index.html',
    '/app/index%2Ehtml',
    '/app/store/soap?x=1',
    '/connect/approve',
  ]) {
    const page = await app.inject(url)
    expect([url, page.statusCode, page.body]).toEqual([url, 200, '<title>Tavro</title>'])
    // The page has to be asked for anew, since it names the current script files; those may be
    // kept because new content gets a new name.
    expect(page.headers['cache-control']).toBe('no-cache')
    expect(page.headers['content-security-policy']).toContain("script-src 'self'")
  }
  for (const url of ['/', '/app']) expect((await app.inject(url)).headers.location).toBe('/app/')
  // A missing script must give 404 and not the entry page, which a browser would otherwise receive
  // as a script with status 200.
  for (const url of [
    '/app/assets/gone.js',
    '/app/../server/main.js',
    '/app/%2e%2e/secret',
    '/connect/approve/x',
  ])
    expect([url, (await app.inject(url)).statusCode]).toEqual([url, 404])

  const script = await app.inject({
    url: '/app/assets/till-1a2b.js',
    headers: { 'accept-encoding': 'br, gzip' },
  })
  expect(script.body).toBe('short')
  expect(script.headers['cache-control']).toContain('immutable')
})

test('errors are one sentence, and neither they nor the log tell a secret', async () => {
  const output = vi.spyOn(console, 'error').mockImplementation(() => {})
  // 23505 is PostgreSQL's code for a broken unique constraint. The message names the constraint,
  // which the answer must not repeat.
  const refused = new pg.DatabaseError('duplicate key value violates "logs_once"', 1, 'error')
  refused.code = '23505'
  const lost = Object.assign(new Error('connect ECONNREFUSED'), { code: 'ECONNREFUSED' })
  // The first fault cannot be written to the log either.
  const answers = [refused, refused, lost]
  // Each query takes the next fault: the first request uses up both refusals, its own and that of
  // the log, and the second meets the lost connection. The order of the requests below therefore
  // matters.
  const query = () => Promise.reject(answers.shift())
  const database = { query, listen: async () => {} } as unknown as Database // Nothing else is called.
  const app = await createServer({
    config: readConfig({}),
    database,
    applicationDir: '',
    sendSms: async () => {},
  })
  const post = (payload: string) =>
    app.inject({
      method: 'POST',
      url: '/api/v1/logs/?token=secret',
      headers: { 'content-type': 'application/json' },
      payload,
    })

  const entry = JSON.stringify({ level: 'INFO', message: 'x' })
  const replies = [
    await post(entry),
    await post(entry),
    await post('{"level":'),
    await app.inject('/api/v1/nothing'),
  ]
  // A fault of the query is a 500, a database out of reach a 503, JSON cut short a 400 and an
  // unknown address a 404.
  expect(replies.map(reply => [reply.statusCode, reply.json().success])).toEqual([
    [500, false],
    [503, false],
    [400, false],
    [404, false],
  ])
  // One capital at the start, a full stop at the end and no quotes or braces between, so neither
  // raw JSON nor a quoted name slips through.
  for (const reply of replies) expect(reply.json().detail).toMatch(/^[A-Z][^"{}]+\.$/)
  expect(replies[0]?.body).not.toContain('duplicate')
  // The token stood in the address of the request, so logging that address as it came would fail
  // here.
  expect(output.mock.calls.flat().join()).not.toContain('secret')
})

test('nobody fills the memory without a session', async () => {
  const { app } = await testServer()
  const part = 'content-disposition: form-data; name="a"; filename="a"\r\n\r\nx\r\n'
  const form = `--X\r\n${part}--X\r\n${part}--X--\r\n`
  // A form with two files, a form with one and a JSON string of 100,002 bytes are each too much
  // for signing in.
  const bodies = [
    ['multipart/form-data; boundary=X', form],
    ['multipart/form-data; boundary=X', `--X\r\n${part}--X--\r\n`],
    ['application/json', `"${'x'.repeat(100_000)}"`],
  ] as const
  for (const [type, payload] of bodies) {
    const headers = { 'content-type': type }
    const answer = await app.inject({ method: 'POST', url: '/api/v1/auth/login', headers, payload })
    expect([type, answer.statusCode]).toEqual([type, 413])
  }
  // These bodies never end, so whoever reads them first never answers.
  const sendEndless = async (url: string) => {
    const headers = { 'content-type': 'application/json' }
    // The stream is never ended, so an answer can only come from a server that decides before it
    // has the body.
    const answer = await app.inject({ method: 'POST', url, headers, payload: new PassThrough() })
    return answer.statusCode
  }
  expect(await sendEndless('/api/v1/nothing')).toBe(404)
  // These requests go to another sign-in address and still use up what the login may take.
  for (let sent = 0; sent < 1200; sent++) await app.inject({ method: 'POST', url: '/api/v1/auth/google' })
  expect(await sendEndless('/api/v1/auth/login')).toBe(429)
})

/** How much a server takes of one piece after the other until it cuts the connection. */
async function bytesTaken(address: string, head: string, piece: string | Buffer): Promise<number> {
  const { hostname, port } = new URL(address)
  // A reset is expected when the server cuts the connection, and an error event without a listener
  // would throw.
  const socket = connectTo(Number(port), hostname).on('error', () => {})
  // Its answers are taken and never looked at.
  socket.resume().write(head)
  // Whole pieces are repeated until they fill at least 60,000 bytes: one of 7 bytes is taken 8572
  // times, which makes 60,004. No piece is cut in the middle.
  const pieces = Buffer.concat(Array(Math.ceil(60_000 / piece.length)).fill(Buffer.from(piece)))
  // A server that never cuts is given up at 10 MB, well above the 5 MB that the callers allow. The
  // callback also runs for a failed write, so a cut connection ends the loop instead of hanging
  // it.
  while (!socket.closed && socket.bytesWritten < 10e6)
    await new Promise(resolve => socket.write(pieces, () => setImmediate(resolve)))
  socket.destroy()
  return socket.bytesWritten
}

test('whoever sends forms of empty parts over and over is refused before they are read, and others are not', async () => {
  const server = await testServer()
  const [{ owner }, neighbour] = [await newShop(server), await newShop(server)]
  const send = async (token: string) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'multipart/form-data; boundary=X' }
    const payload = '--X\r\n\r\n\r\n'.repeat(800)
    return (await server.app.inject({ method: 'POST', url: UPLOAD_ROUTES.product, headers, payload }))
      .statusCode
  }
  // Three forms are read and found too large; from the fourth on the sender is turned away unread,
  // while the neighbour's first is still looked at.
  for (let count = 0; count <= 2; count++) expect(await send(owner.token)).toBe(413)
  expect([await send(owner.token), await send(neighbour.owner.token)]).toEqual([429, 413])
})

test('a connection that asked for a socket and got another answer is closed: a proxy would keep it', async () => {
  const { app, listen } = await testServer()
  const address = await listen()
  // An unknown address, a known one that is no socket, one that cannot be decoded and one with an
  // overlong parameter: each refusal must close the connection.
  for (const path of ['/nothing', '/api/v1/auth/me', '/%zz', `/api/v1/public/bills/${'x'.repeat(900)}`]) {
    const socket = connectTo(Number(new URL(address).port)).setEncoding('utf8')
    const head = [`GET ${path} HTTP/1.1`, 'host: x', 'connection: upgrade', 'upgrade: websocket']
    const key = `sec-websocket-key: ${btoa('x'.repeat(16))}`
    // Joining adds one line break before the last element, which is one itself, so together they
    // make the blank line that ends the head.
    const asked = [...head, 'sec-websocket-version: 13', key, '\r\n'].join('\r\n')
    // Nobody reads what comes behind it.
    socket.write(asked + 'x'.repeat(150_000))
    const [answer] = await once(socket, 'data')
    expect(answer).toMatch(/connection: close/i)
    await once(socket, 'close')
  }
  const count = promisify(app.server.getConnections.bind(app.server))
  // The server may notice the end later than the client does, so the count is asked for
  // repeatedly.
  await expect.poll(count).toBe(0)
})

test('whoever is refused before his body was read leaves none of it on a connection that is kept', async () => {
  const address = await (await testServer()).listen()
  for (const question of ['POST /api/v1/auth/login', 'HEAD /api/health']) {
    const socket = connectTo(Number(new URL(address).port)).setEncoding('utf8')
    // The head promises 200,000 bytes, but none are sent until the first answer has arrived.
    const head = [`${question} HTTP/1.1`, 'host: x', 'content-type: text/x', 'content-length: 200000']
    socket.write([...head, '\r\n'].join('\r\n'))
    await once(socket, 'data')
    socket.write(' '.repeat(200_000))
    // This request follows the late body on the same connection. It gets its 200 only if exactly
    // the promised bytes were dropped: one too few and the rest would be read as part of it.
    socket.write('GET /api/health HTTP/1.1\r\nhost: x\r\n\r\n')
    // The time limit turns a connection that hangs into a failure.
    const [answer] = await once(socket, 'data', { signal: AbortSignal.timeout(5000) })
    expect(answer).toMatch(/^HTTP.1.1 200/)
    socket.destroy()
  }
})

test('whoever sends a body without an end is cut off', async () => {
  const server = await testServer()
  const { token } = (await newShop(server)).owner
  const address = await server.listen()
  function bytesRead(path: string, type: string, piece: string): Promise<number> {
    const head = [
      'host: x',
      `authorization: Bearer ${token}`,
      `content-type: ${type}`,
      'transfer-encoding: chunked',
    ]
    // Chunked sending names no total length, and the closing chunk of size 0 never comes, so the
    // body has no end. Sizes are in hexadecimal: 5000 empty parts of 9 bytes are 45,000, written
    // as afc8.
    const start = `POST ${path} HTTP/1.1\r\n${head.join('\r\n')}\r\n\r\n3\r\n--X\r\n`
    return bytesTaken(address, start, `${piece.length.toString(16)}\r\n${piece}\r\n`)
  }
  const form = 'multipart/form-data; boundary=X'
  const emptyParts = '\r\n\r\n\r\n--X'.repeat(5000)
  // Addresses with and without a need for a session, an unknown one, forms and JSON: the cut must
  // come whoever would read the body.
  const endless = [
    ['/api/v1/auth/login', form, emptyParts],
    ['/api/v1/logs', form, emptyParts],
    [UPLOAD_ROUTES.product, form, emptyParts],
    ['/api/v1/nothing', 'application/json', ' '],
    ['/api/v1/sync/push', 'application/json', ' '],
  ] as const
  for (const [path, type, piece] of endless)
    expect([path, (await bytesRead(path, type, piece)) < 5e6]).toEqual([path, true])
})

test('whoever sends on and on, however little at a time, is cut off', async () => {
  const server = await testServer()
  const { token } = (await newShop(server)).owner
  const address = await server.listen()
  const ask = (path: string, ...head: string[]) =>
    [`GET ${path} HTTP/1.1`, 'host: x', ...head, '\r\n'].join('\r\n')
  const open = (path: string) =>
    ask(
      path,
      'connection: upgrade',
      'upgrade: websocket',
      'sec-websocket-version: 13',
      `sec-websocket-key: ${btoa('x'.repeat(16))}`,
    )
  const letter = Buffer.from([0x81, 0x81, 0, 0, 0, 0, 0x31])
  // The first sender repeats whole requests; the others open a socket once and then repeat the
  // same small message on it.
  const endless = [
    ['requests', '', ask('/api/v1/auth/me', 'authorization: Bearer x')],
    ['a phone', open(`${GATEWAY_PATH}/socket`), letter],
    ['a display', open(`${DISPLAY_PATH}/ws`), letter],
    ['a device', open(`/api/v3/sync/ws?token=${token}`), letter],
  ] as const
  for (const [sender, head, piece] of endless)
    expect([sender, (await bytesTaken(address, head, piece)) < 5e6]).toEqual([sender, true])
})

test('a device waits for no crowd of strangers, not even in its own network', async () => {
  const begun: string[] = []
  // The hook notes the order in which the server begins with the requests, not the order in which
  // they came in.
  const { server } = await serverWithRoutes(app =>
    app.addHook('preHandler', async ({ headers }) => void begun.push(String(headers['x-name']))),
  )
  const { token } = (await newShop(server)).owner
  // Setting up the shop sent requests as well, and their names must not count.
  begun.length = 0
  const ask = (name: string, headers = {}) =>
    server.app.inject({ url: '/api/health', headers: { 'x-name': name, ...headers } })
  const crowd = Array.from({ length: 100 }, () => ask('stranger'))
  await Promise.all([...crowd, ask('device', { authorization: `Bearer ${token}` })])
  // The device asks last, behind 100 strangers, and is still among the first five to be served.
  expect(begun.indexOf('device')).toBeLessThan(5)
  // The strangers are only put back, none is dropped: 100 and the device make 101.
  expect(begun).toHaveLength(101)
})

test('a connection that is cut while its request is looked at is no fault', async () => {
  const output = vi.spyOn(console, 'error').mockImplementation(() => {})
  const server = await testServer()
  const { owner } = await newShop(server)
  const address = await server.listen()
  // The socket is destroyed as soon as the request is announced, so the server goes on with one
  // whose connection is gone.
  server.app.server.once('request', ({ socket }) => socket.destroy())
  const headers = { authorization: `Bearer ${owner.token}`, 'content-type': 'application/json' }
  await expect(
    fetch(`${address}/api/v1/sync/push`, { method: 'POST', headers, body: '{}' }),
  ).rejects.toThrow()
  await owner.call('POST', '/api/v1/sync/push', { changes: [sale(0, 1)] })
  // Only a TypeError counts, the sign of code reaching for something that went with the
  // connection; other entries are allowed.
  expect(output.mock.calls.flat().filter(fault => fault instanceof TypeError)).toEqual([])
})

test('millions of parts in one message are refused before they are read, and a large record is not', async () => {
  const server = await testServer()
  const [{ owner }, neighbour] = [await newShop(server), await newShop(server)]
  const parts = (count: number) => Array(count).fill(0)
  const push = async ({ call }: Caller, changes: object[]) =>
    (await call('POST', '/api/v1/sync/push', { changes })).status
  // Length alone is no reason to refuse: one record with a note of five million characters passes,
  // while five million tiny parts do not.
  expect(await push(neighbour.owner, [sale(0, 1, { note: 'x'.repeat(5_000_000) })])).toBe(200)
  expect(await push(owner, parts(5e6))).toBe(429)
  // No sale waits for bulk work of its own shop.
  expect(await push(owner, [sale(0, 1)])).toBe(200)
  expect(await push(owner, parts(2e5))).toBe(429)
  // A further session of the same person, tied to no shop, does not get the same message through
  // either.
  const nowhere = { businessId: null, branchId: null }
  const elsewhere = callerOf(
    server,
    owner.person,
    await openSession(server.database, owner.person.id, nowhere),
  )
  expect(await push(elsewhere, parts(2e5))).toBe(429)
  // The log takes entries without a session, so the count of parts has to be limited there too.
  const logged = await server.app.inject({ method: 'POST', url: '/api/v1/logs', payload: parts(4e5) })
  expect(logged.statusCode).toBe(429)

  const address = await server.listen()
  // Both sockets close on a message with too many parts, each with its own code; the display is
  // tested with 10,000, the device with five million.
  const sockets = [
    ['/api/v3/sync/ws', 5e6, 1011],
    [`${DISPLAY_PATH}/ws`, 1e4, 1009],
  ] as const
  for (const [path, count, code] of sockets) {
    const socket = await connect(address, path, owner.token)
    socket.send({ type: 'ping', parts: parts(count) })
    expect([path, await socket.closed]).toEqual([path, code])
  }
})

test('a server that ends gives its last answers, and waits for no connection beyond them', async () => {
  const { app, listen } = await testServer()
  const address = await listen()
  // Listening starts before the request is sent, or its arrival could be missed.
  const asked = once(app.server, 'request')
  const answer = fetch(`${address}/api/v1/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ username: 'nobody', password: 'at all' }),
  })
  // Closing begins only once the request has arrived, so it is under way when the server ends.
  await asked
  const ended = app.close()
  // A real refusal of the login, not a broken connection, shows that the answer was still
  // finished.
  expect((await answer).status).toBe(401)
  // fetch may keep its connection open for reuse, and closing must come to an end all the same.
  await ended
})
