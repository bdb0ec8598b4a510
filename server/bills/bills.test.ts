/*
 * Sales are pushed as a till would send them and then asked for without a session, both as the
 * page under `/b/` and as JSON from the public route. Bill numbers, totals and addresses are
 * chosen so that each answer can be traced to one sale. The limits on asking count by address, so
 * `get` draws a new address unless a test passes its own, and the limit test depends on the order
 * of its requests.
 */
import { expect, test } from 'vitest'
import { billLink } from '../../common/sale/billLink'
import { newShop } from '../accounts/testing'
import { pushingShop, type Sent, sale } from '../sync/push/testing'
import { type TestServer, unique } from '../testing'

const API = '/api/v1/public/bills/'

const numberOf = (sent: Sent) => String(sent.data?.sale_number)

/** Requests without a session, each from the address of another customer unless it says otherwise. */
let customers = 0
const get = (
  { app }: TestServer,
  url: string,
  remoteAddress = `10.1.${customers >> 8}.${++customers & 255}`,
) => app.inject({ url, remoteAddress })

test('whoever has the receipt sees the bill, and nothing of what the shop keeps to itself', async () => {
  const { server, owner, push, addProduct, businessId, branchId } = await pushingShop()
  const product = await addProduct()
  const line = {
    product_id: product,
    product_name: '<script>alert(1)</script>',
    quantity: 2,
    unit_price: 150,
  }
  // The amount 77.31 stands both on the line and on the whole sale, so one search of the answers
  // shows whether either cost got out.
  const sent = sale(product, 2, {
    // Nobody else has it, in any test.
    sale_number: unique('bill'),
    customer_name: 'Asha <b>',
    items: [{ ...line, line_total: 300, cost_price: 77.31 }],
    customer_phone: '0771112223',
    notes: 'pays late',
    cashier_name: 'Nimali',
    total_cost: 77.31,
    gift_voucher_sales: [{ code: 'GV-SECRET', amount: 5 }],
  })
  await owner.call('PUT', '/api/v1/receipt-settings', {
    business_name: 'Saman & Sons',
    footer_message: 'Come again',
  })
  // The `||` replaces these two keys and keeps the rest of the branch's data. One link is a script
  // and the other a local phone number, which the page must turn into the international form
  // 94771234567.
  await server.database.query(
    `update branches set data = data || '{"address": "5 Hill Street", "social_media_links": {"facebook": "javascript:alert(1)", "whatsapp": "077 123 4567"}}'
      where business_id = $1`,
    [businessId],
  )
  // The receipt is already in the customer's hand here, but the sale has not been pushed, so the
  // answer is a 404 that asks for patience.
  const early = await get(server, `/b/${numberOf(sent)}`)
  expect([early.statusCode, early.body]).toEqual([404, expect.stringContaining('try again in a few minutes')])
  await push([sent])

  // `%23` is an encoded `#`. With that, capitals and a slash at the end, the number must still
  // come down to the key under which the sale is found.
  const page = await get(server, `/b/%23${numberOf(sent).toUpperCase()}/`)
  expect(page.statusCode).toBe(200)
  for (const shown of [
    'Saman &amp; Sons',
    'Asha &lt;b&gt;',
    'Rs. 300.00',
    'Come again',
    '5 Hill Street',
    'wa.me/94771234567"',
  ])
    expect(page.body).toContain(shown)

  // Unlike the page, this route requires `business_id`; `branch_id` may be left out.
  const answer = await get(server, `${API}${numberOf(sent)}?business_id=${businessId}&branch_id=${branchId}`)
  expect(answer.json()).toMatchObject({
    sale: { business_id: businessId, sale_number: numberOf(sent), total_amount: 300 },
    items: [{ product_id: product, quantity: 2, line_total: 300 }],
  })
  for (const { body } of [page, answer])
    expect(body).not.toMatch(/0771112223|pays late|Nimali|77\.31|GV-SECRET/)
  // Just the page is checked for markup. The JSON carries the product name as plain data, script
  // tag included.
  expect(page.body).not.toMatch(/<script|javascript:/)
})

test('with a discount on a line, the lines add up to the subtotal and that to the total', async () => {
  const { server, push, addProduct } = await pushingShop()
  const product_id = await addProduct()
  const sent = sale(product_id, 2, {
    items: [{ product_id, quantity: 2, unit_price: 150, discount_amount: 40, line_total: 260 }],
    discount_amount: 40,
    total_amount: 260,
  })
  await push([sent])
  const { body } = await get(server, `/b/${numberOf(sent)}`)
  // The pattern skips the currency and takes the digits after it. In order these are the line at 2
  // × 150 = 300, the subtotal 300, the discount 40 and the total 300 − 40 = 260; amounts further
  // down are cut off.
  const amounts = [...body.matchAll(/class="amount">\D*([\d.]+)/g)].map(([, amount]) => Number(amount))
  expect(amounts.slice(0, 4)).toEqual([300, 300, 40, 260])
})

test('two bills with one number are kept apart', async () => {
  const { server, owner, push, addProduct, businessId, branchId } = await pushingShop()
  const product = await addProduct()
  const first = sale(product, 1)
  const number = numberOf(first)
  const other = await newShop(server)
  const branch = await owner.call('POST', '/api/v1/branches/branches', {
    business_id: businessId,
    branch_name: 'Other',
  })
  const otherBranch: number = branch.body.data.id
  await push([first])
  await push([sale(product, 2, { sale_number: number, branch_id: otherBranch })])

  // A refusal has no `sale` in its body, so a bill that is not found gives undefined instead of an
  // exception.
  const totalAt = async (business_id: number, branch_id: number) =>
    (await get(server, `${API}${number}?business_id=${business_id}&branch_id=${branch_id}`)).json().sale
      ?.total_amount
  // The query fetches both sales, but the one of the asked branch is sorted first and a named
  // branch settles the choice. One unit makes 150 and two make 300, which tells them apart.
  expect(await totalAt(businessId, branchId)).toBe(150)
  expect(await totalAt(businessId, otherBranch)).toBe(300)
  expect(await totalAt(other.businessId, other.branchId)).toBeUndefined()
  // Which of them the customer means nobody knows.
  expect((await get(server, `/b/${number}`)).statusCode).toBe(404)
})

test("another shop that copies a bill's number does not take its page away", async () => {
  const [shop, copier] = [await pushingShop(), await pushingShop()]
  // This sale must be pushed before the bill, so that it has the lower id. If the later edit could
  // give it the bill's number, it would count as the first sale with that number and take the page
  // over.
  const old = sale(await copier.addProduct(), 1)
  await copier.push([old])
  const bill = sale(await shop.addProduct(), 3)
  await shop.push([bill])
  const number = numberOf(bill)
  // The early `created_at` comes from the till. It must not help, because the first sender is
  // found by the server's ids.
  const copy = sale(await copier.addProduct(), 1, { sale_number: number, created_at: '2020-01-01T08:00:00Z' })
  const edit = { ...old, action: 'update', data: { sale_number: number } } as const
  expect((await copier.push([copy, edit])).errors).toEqual([])

  // With a business in the link, the copier's own sale opens: 1 × 150, not the 3 × 150 of the
  // other shop. The host is dropped, as `inject` needs just path and query.
  const path = new URL(billLink(number, 'https://shop.example', copier.businessId))
  expect((await get(shop.server, `/b/${number}`)).body).toContain('Rs. 450.00')
  expect((await get(shop.server, path.pathname + path.search)).body).toContain('Rs. 150.00')
})

test('links of other forms lead to the bill, and nobody tries many numbers', async () => {
  const { server, push, addProduct } = await pushingShop()
  // The number is `ab/12`. It is decoded from the path and must be encoded again, or its slash
  // would split the new address into two parts.
  for (const path of ['/bill/ab%2F12', '/api/v1/b/ab%2F12', `${API}ab%2F12/view`])
    expect((await get(server, path)).headers.location).toBe('/b/ab%2F12')

  const statusOf = async (url: string, address: string) => (await get(server, url, address)).statusCode
  const bill = sale(await addProduct(), 1)
  // Each view of a true bill costs 1 and gives back 0.9, so sixty views use about 6 of the 30 that
  // an address has per minute.
  await push([bill])
  // Customers of one mobile network.
  for (let seen = 0; seen < 60; seen++) expect(await statusOf(`/b/${numberOf(bill)}`, '10.9.9.9')).toBe(200)
  // These addresses differ in the fourth group but share their first 56 bits, as does `ff` below,
  // so they use up one allowance of 30. `100` lies outside that range and may still ask. Page and
  // JSON route draw on the same count.
  for (let tried = 0; tried < 30; tried++)
    expect(await statusOf(`/b/guess${tried}`, `2001:db8:0:${tried}::1`)).toBe(404)
  expect(await statusOf('/b/another', '2001:db8:0:ff::1')).toBe(429)
  expect(await statusOf(`${API}another?business_id=1`, '2001:db8:0:ff::1')).toBe(429)
  expect(await statusOf('/b/another', '2001:db8:0:100::1')).toBe(404)
  // A line may have hundreds of networks.
  const guesses = await Promise.all(
    Array.from({ length: 550 }, (_, n) => statusOf(`/b/guess${n}`, `2001:db8:0:${n}5::1`)),
  )
  // No range of 56 bits gets more than ten of these guesses, so the last is refused for the 500
  // misses an hour of the whole line. The next request comes from another line and is answered.
  expect(guesses.at(-1)).toBe(429)
  expect(await statusOf(`/b/${numberOf(bill)}`, '2001:db8:1::1')).toBe(200)
})
