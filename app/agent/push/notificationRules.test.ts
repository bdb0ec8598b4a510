/*
 * Checks how push messages turn into notifications: the gathering in groups, the address that a
 * press leads to, and the defaults for an empty message.
 */
import { expect, test } from 'vitest'
import { composeNotification, type PushPayload } from './notificationRules'

const place = { origin: 'https://shop.test', base: '/app/' }
const showOne = (payload: PushPayload) => composeNotification(payload, [], place, 1000)

test.each([
  ['sales', 3, 'Sales (3)', '1. no 3\n2. no 2\n3. no 1'],
  ['daily_totals', 5, 'Daily totals (4)', '1. no 5\n2. no 4\n3. no 3\n4. no 2'],
  ['credit_sales', 2, 'One', 'no 2'],
])('%s, %i times', (type, count, title, body) => {
  // Each result is handed back as the only one shown. The fifth daily total therefore meets a list
  // of four and pushes out `no 1`; `credit_sales` has no group, so its second message stands
  // alone.
  let shown: ReturnType<typeof showOne>[] = []
  for (let no = 1; no <= count; no++)
    shown = [composeNotification({ type, title: 'One', body: `no ${no}` }, shown, place, no)]
  expect(shown).toMatchObject([{ title, body }])
})

test.each([
  [{ url: 'orders' }, '/app/orders'],
  [{ url: '/app/orders' }, '/app/orders'],
  [{ url: 'orders', data: { url: '' } }, '/app/'],
  [{ url: 'https://example.com/a' }, 'https://example.com/a'],
])('%j leads to %s', (payload, url) => {
  expect(showOne(payload).data.url).toBe(url)
})

test('a message that says nothing is still shown', () => {
  expect(showOne({})).toMatchObject({
    title: 'Tavro',
    body: 'New notification',
    tag: 'tavro-fallback-1000',
    icon: 'https://shop.test/app/push-icon-192.png?tavro-icon-20260607',
  })
})
