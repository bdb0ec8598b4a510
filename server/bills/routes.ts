import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { z } from 'zod'
import type { Database } from '../database/database'
import { limitAddresses, limitPerMinute, lineOf, oneByOne } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import type { Html } from '../http/html'
import { Refusal } from '../http/refusal'
import { findTemplate } from '../receipts/routes'
import { findRecord } from '../records/read'
import { billPage, messagePage } from './billPage'
import { type Bill, findBill, type Shop } from './findBill'
import { publicBill } from './publicFields'

/** The number is all that protects a bill, so nobody may try many. */
const TRIED_PER_MINUTE = 30
/** Thousands of customers on one mobile network share an address: of what is asked for a true bill, most is given back. */
const BACK_FOR_A_BILL = -0.9
/** A page takes a moment for each, in which no till is heard. */
const MANY_LINES = 200
/** Of one line, however many networks it has: customers scan numbers, and a till sends a bill within moments. */
const MISSES_AN_HOUR = 500
/** Of bills with as many, for one line: it may have hundreds of networks. */
const LONG_PER_MINUTE = 60
const TOO_MANY = 'Too many bills were asked for. Please wait a minute.'

const billParams = z.object({ number: z.string() })
const shopQuery = z.object({
  business_id: z.coerce.number().int().positive(),
  branch_id: z.coerce.number().int().positive().optional().catch(undefined),
})
/** What `billLink` puts behind the number. */
const businessAsked = z.coerce.number().int().positive().optional().catch(undefined)

/** Bills for whoever knows their number: customers who scan a receipt, and tills of other branches. */
export async function billRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  const mayAsk = limitAddresses(app, TRIED_PER_MINUTE)
  const mayMiss = limitPerMinute(app, MISSES_AN_HOUR, { minutes: 60 })
  const mayAskLong = limitPerMinute(app, LONG_PER_MINUTE)
  const takeTurn = oneByOne()
  async function askedBill(request: FastifyRequest, shop: Shop): Promise<Bill | null> {
    const line = lineOf(request.ip)
    // Counted before it is known, so that many at once gain nothing.
    if (!mayMiss(line)) throw new Refusal(429, TOO_MANY)
    const bill = await findBill(database, billParams.parse(request.params).number, shop)
    if (bill) mayMiss(line, -1)
    if (bill && bill.items.length < MANY_LINES) mayAsk(request, BACK_FOR_A_BILL)
    else if (bill && !mayAskLong(line)) throw new Refusal(429, TOO_MANY)
    return bill
  }

  app.get('/api/v1/public/bills/:number', async (request, reply) => {
    if (!mayAsk(request)) throw new Refusal(429, TOO_MANY)
    const bill = await askedBill(request, shopQuery.parse(request.query))
    if (!bill) throw new Refusal(404, 'There is no bill with this number.')
    reply.header('cache-control', 'no-store')
    return publicBill(bill)
  })

  // Links that were sent in other forms.
  for (const path of ['/bill/:number', '/api/v1/b/:number', '/api/v1/public/bills/:number/view'])
    app.get(path, (request, reply) =>
      reply.redirect(`/b/${encodeURIComponent(billParams.parse(request.params).number)}`),
    )

  await app.register(async pages => {
    pages.setErrorHandler((error, _request, reply) => {
      if (error instanceof Refusal)
        return sendPage(
          reply.code(error.status),
          error.status === 429 ? messagePage.tooMany : messagePage.notFound,
        )
      console.error('A bill could not be shown:', error)
      return sendPage(reply.code(503), messagePage.unavailable)
    })
    pages.get('/b/:number', async (request, reply) => {
      if (!mayAsk(request)) return sendPage(reply.code(429).header('retry-after', 60), messagePage.tooMany)
      const business_id = businessAsked.parse(Object.keys(Object(request.query))[0])
      const bill = await askedBill(request, { business_id })
      return bill
        ? // With it the shop's receipt is read, which has large pictures.
          sendPage(reply, await takeTurn(request, () => drawBill(database, bill)))
        : sendPage(reply.code(404), messagePage.notFound)
    })
  })
}

async function drawBill(database: Database, bill: Bill): Promise<Html> {
  const { business_id, branch_id } = bill.sale
  const [template, business, branch] = await Promise.all([
    findTemplate(database, business_id),
    findRecord(database, 'businesses', business_id, business_id),
    branch_id === null ? undefined : findRecord(database, 'branches', business_id, branch_id),
  ])
  return billPage(bill, { template: template?.settings, business, branch })
}

/** The page loads nothing and runs nothing, no search engine lists it, and no linked page learns its address. */
function sendPage(reply: FastifyReply, page: Html): FastifyReply {
  return reply
    .headers({
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'content-security-policy':
        "default-src 'none'; style-src 'unsafe-inline'; img-src data:; base-uri 'none'; form-action 'none'; frame-ancestors 'none'",
      'referrer-policy': 'no-referrer',
      'x-robots-tag': 'noindex',
    })
    .send(page.text)
}
