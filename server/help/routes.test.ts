/*
 * Takes the guide video of one topic through its life on a test server: refused uploads, two
 * accepted ones, reading in byte ranges, and deletion. The steps build on each other, since each
 * listing shows what the requests before it have left.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { HELP_GUIDES_PATH } from '../../common/help/guides'
import { callerOf, newPerson, newShop } from '../accounts/testing'
import { testServer } from '../testing'

/**
 * The first 12 bytes, a length, 'ftyp' and the brand 'isom', are what videoTypeOf needs to say
 * MP4. Random bytes fill up to the size.
 */
const mp4 = (size: number) => Buffer.concat([Buffer.from('\0\0\0\x18ftypisom'), randomBytes(size - 12)])

test('the platform owner keeps one video for each topic, and everybody can watch any part of it', async () => {
  // The person comes first, because the second server must be given his email to know its owner.
  const { person, token } = await newPerson(await testServer())
  const server = await testServer({ platformOwnerEmail: person.email })
  const boss = callerOf(server, person, token)
  const { owner } = await newShop(server)
  function upload(bytes: Buffer<ArrayBuffer>, topic = 'pos.hold', by = boss) {
    const payload = new FormData()
    payload.set('video', new Blob([bytes], { type: 'video/mp4' }), '../../evil.html')
    payload.set('title', 'Held bills')
    const headers = { authorization: `Bearer ${by.token}` }
    return server.app.inject({ method: 'POST', url: `${HELP_GUIDES_PATH}/${topic}`, payload, headers })
  }
  const listed = async () => (await owner.call('GET', HELP_GUIDES_PATH)).body.guides
  const watch = (url: string, range = '') => server.app.inject({ url, headers: { range } })

  expect((await upload(mp4(100), 'pos.hold', owner)).statusCode).toBe(403)
  expect((await upload(mp4(100), 'no.topic')).statusCode).toBe(422)
  expect((await upload(Buffer.from('<script>alert(1)</script>'))).statusCode).toBe(415)
  expect(await listed()).toEqual([])

  // Larger than any other request may be.
  const former = (await upload(mp4(26_000_000))).json().guide
  // The same topic again, so this replaces the larger video: one guide stays listed, and the
  // former address gives 404.
  const video = mp4(2_500_000)
  const { guide } = (await upload(video)).json()
  expect(await listed()).toEqual([{ topic_id: 'pos.hold', title: 'Held bills', url: guide.url }])
  expect(guide.url).toMatch(/^\/upload\/help-guides\/\w{32}\.mp4$/)
  expect((await watch(former.url)).statusCode).toBe(404)

  // Both ends of a range count, so 0-1 is two bytes. The last byte has the number 2499999, so a
  // range from 2500000 has nothing to give.
  const ranges = [
    ['', 200, video],
    ['bytes=0-1', 206, video.subarray(0, 2)],
    ['bytes=1000-', 206, video.subarray(1000)],
    ['bytes=-10', 206, video.subarray(-10)],
    ['bytes=2500000-', 416, Buffer.of()],
  ] as const
  for (const [range, status, bytes] of ranges) {
    const { statusCode, rawPayload } = await watch(guide.url, range)
    expect([statusCode, rawPayload.equals(bytes)], range).toEqual([status, true])
  }

  expect((await owner.call('DELETE', `${HELP_GUIDES_PATH}/pos.hold`)).status).toBe(403)
  await boss.call('DELETE', `${HELP_GUIDES_PATH}/pos.hold`)
  expect(await listed()).toEqual([])
})
