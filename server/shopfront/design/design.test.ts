/*
 * Tests the design of an online shop over HTTP. The first test follows the revision through
 * competing, repeated and late saves and looks at what shoppers get; the second uploads media and
 * fetches a video back in ranges.
 */
import { expect, test } from 'vitest'
import { hire } from '../../accounts/testing'
import { openOnlineShop } from '../testing'

/**
 * The script link and the hidden section are there to be removed: the last expectation of the
 * first test finds an empty link and a single section.
 */
const designOf = (title: string) => ({
  version: 2,
  sections: [
    { id: 'a', type: 'hero', title, link: 'javascript:alert(1)' },
    { id: 'b', type: 'text', title: 'Secret sale', hidden: true },
  ],
})

test('shoppers see only what was published, and nobody overwrites what he has not seen', async () => {
  const { manage, ask, server, businessId, branchId, owner } = await openOnlineShop()
  const save = (title: string, action: string, expected_revision: number, by = owner) =>
    manage('PATCH', 'design', { design: designOf(title), action, expected_revision }, by)
  const shown = async () => (await ask('')).body.homepage_config?.sections

  expect((await manage('GET', 'design')).body).toMatchObject({ draft: null, revision: 0 })
  // Both name revision 0, but only one can create the record. The other meets a revision of 1 and
  // a different draft.
  const both = await Promise.all([save('One', 'draft', 0), save('Other', 'draft', 0)])
  expect(both.map(({ status }) => status).sort()).toEqual([200, 409])
  expect(await shown()).toBeUndefined()

  await save('Two', 'publish', 1)
  // The first publish raised the revision from 1 to 2. This repeat still names 1, yet it passes
  // because its design equals the stored draft, and makes it 3.
  expect((await save('Two', 'publish', 1)).body, 'after a lost answer').toMatchObject({ revision: 3 })
  expect((await save('Late', 'publish', 1)).body.detail).toContain('another session')
  // A draft leaves the published design and its time alone, so shoppers still see 'Two' at the
  // end.
  expect((await save('Three', 'draft', 3)).body.published_at).toMatch(/Z$/)
  expect((await save('Mine', 'publish', 4, await hire(server, businessId, branchId, 'cashier'))).status).toBe(
    403,
  )
  expect(await shown()).toMatchObject([{ title: 'Two', link: '' }])
})

test('media are typed by their content, bounded by their kind, and a video is sent in parts', async () => {
  const { server, owner } = await openOnlineShop()
  const address = await server.listen()
  async function upload(head: string, size: number) {
    const bytes = Buffer.alloc(size, 'abcdefg')
    // Every upload is called film.mp4, so only these first bytes can decide its type.
    bytes.write(head, 'latin1')
    const body = new FormData()
    body.set('file', new Blob([bytes]), 'film.mp4')
    const headers = { authorization: `Bearer ${owner.token}` }
    const answer = await fetch(`${address}/api/v1/shopfront-manage/design/media`, {
      method: 'POST',
      body,
      headers,
    })
    return { bytes, status: answer.status, ...((await answer.json()) as { url: string }) }
  }
  expect((await upload('<svg onload="alert(1)">', 100)).status).toBe(415)
  expect((await upload('\xff\xd8\xff', 10 * 1024 * 1024 + 1)).status).toBe(413)
  expect((await upload('\xff\xd8\xff', 100)).url).toMatch(/^\/pos\/upload\/shopfront\/\w+\.jpg$/)

  // Larger than the server's general body limit of 25,000,000 bytes, so it passes only if this
  // route has a limit of its own.
  const { url, bytes } = await upload('\0\0\0\x18ftypisom', 26_000_000)
  // Both ends of a range are included, so 0-1 is two bytes. The last byte is 25999999, which puts
  // a start of 26000000 just past the end.
  const parts: [range: string, status: number, sent: Buffer][] = [
    ['', 200, bytes],
    ['bytes=0-1', 206, bytes.subarray(0, 2)],
    ['bytes=24000001-', 206, bytes.subarray(24_000_001)],
    ['bytes=-5', 206, bytes.subarray(-5)],
    ['bytes=26000000-', 416, Buffer.alloc(0)],
  ]
  for (const [range, status, sent] of parts) {
    const answer = await fetch(address + url, { headers: { range } })
    expect([answer.status, sent.equals(Buffer.from(await answer.arrayBuffer()))], range).toEqual([
      status,
      true,
    ])
  }
}, 60_000)
