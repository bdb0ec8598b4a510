/*
 * Keeps the address book of a business for parcel labels, and the log of the boxes printed for
 * each shop. Texts are trimmed, cut and mostly put into capitals by the forms, so that equal
 * addresses compare as equal. New addresses, single or imported, pass through one function that
 * looks up and inserts under the lock of the business. The book is sent in portions as it is read,
 * and the log takes repeats without storing them twice.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { z } from 'zod'
import {
  type AddressPayload,
  identityOf,
  LONGEST_ADDRESS_TEXT,
  printTime,
} from '../../common/addresses/addressWire'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { pauses } from '../http/pauses'
import { Refusal } from '../http/refusal'
import { writeRecords } from '../records/write'
import { askedPlace, sendJson } from '../sync/reads'

const PATH = '/api/v1/print-addresses'
const COLUMNS = 'id, shop_name, street, city, phone'

// Cut, not refused: one overlong text of an old list must not hold back all that waits on a device.
const cut = (text: string) =>
  [...text.trim().slice(0, 2 * LONGEST_ADDRESS_TEXT)].slice(0, LONGEST_ADDRESS_TEXT).join('').trim()
/**
 * The first slice keeps twice the limit because one character may take two units. Spreading then
 * counts whole characters, so none is cut in half, and the last trim removes a space left at the
 * new end.
 */
const text = z.string().default('').transform(cut)
/**
 * Capitals come before the cut, since a text can grow by them: "ß" becomes "SS". The other way
 * round, the result could exceed the limit.
 */
const capitals = z
  .string()
  .default('')
  .transform(typed => cut(typed.toUpperCase()))
/**
 * With a start and a count of at most 1,000,000 each, the last box is at most 1,999,999, well
 * within a database integer.
 */
const boxNumber = z.number().int().min(1).max(1_000_000).default(1)

const anyAddress = z.object({ shop_name: capitals, street: capitals, city: capitals, phone: text })
const namedAddress = anyAddress.refine(address => address.shop_name, 'Please enter a shop name')
/**
 * The entries stay unchecked here and are parsed one by one in readImport, so that a pause fits
 * between them.
 */
const importForm = z.object({ addresses: z.array(z.unknown()) })
const idForm = z.object({ id: z.coerce.number().int().positive() })
const historyForm = z.object({ shop_name: capitals })
const logForm = z.object({
  items: z.array(
    z.object({
      address_id: z.number().int().positive().nullable().default(null),
      shop_name: capitals,
      phone: text,
      box_count: boxNumber,
      start_box: boxNumber,
      printed_at: z
        .string()
        .regex(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)
        .optional(),
    }),
  ),
})

type Address = AddressPayload & { id: number }

/**
 * The order of these columns is part of the contract: the lookup and the insert both take "select
 * *" from here, which matches by place and not by name.
 */
const GIVEN = 'jsonb_to_recordset($2) as given (shop_name text, street text, city text, phone text)'

/** Each once, and others are heard in between: a list may have hundreds of thousands. */
async function readImport(body: unknown): Promise<AddressPayload[]> {
  const addresses = new Map<string, AddressPayload>()
  const pause = pauses()
  for (const one of importForm.parse(body).addresses) {
    const address = anyAddress.parse(one)
    // An address with the same identity replaces the one before it, so a list that repeats itself
    // comes out shorter.
    addresses.set(identityOf(address), address)
    await pause()
  }
  return [...addresses.values()]
}

/** In portions, for which nobody waits, however long the book is. */
async function* readBook(queries: Queries, businessId: number) {
  // Each portion starts after the last id of the one before. A book of 2,500 gives 1000, 1000, 500
  // and an empty portion, whose missing last row ends the loop.
  for (let last: number | undefined = 0; last !== undefined; ) {
    const rows: { id: number; json: string }[] = await queries.query(
      `select id, row_to_json(address)::text as json
         from (select ${COLUMNS} from print_addresses
                where business_id = $1 and deleted_at is null and id > $2 order by id limit 1000) address`,
      [businessId, last],
    )
    yield rows
    last = rows.at(-1)?.id
  }
}

/** The parcel addresses of a business, and which boxes went to them. Every member reads and writes. */
export async function addressRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  // Each route below gets its business from here, and so touches no table before the membership is
  // checked.
  async function businessOf(request: FastifyRequest): Promise<number> {
    const { businessId } = askedPlace(request)
    await requireMember(database, requireSession(request), businessId)
    return businessId
  }

  /** Under the business's lock: two devices that bring the same list get each address once. Gives them as they stand. */
  function addMissing(businessId: number, addresses: AddressPayload[]): Promise<Address[]> {
    return writeRecords(database, businessId, async records => {
      // Begins with all that was asked for. Rows found in the database are struck off, and what
      // remains is inserted.
      const missing = new Map(addresses.map(address => [identityOf(address), address]))
      // By "is true" the database looks each up among those given, however many there are of both.
      const same = await records.query<Address>(
        `select ${COLUMNS} from print_addresses
          where business_id = $1 and deleted_at is null
            and ((shop_name, street, city, phone) in (select * from ${GIVEN})) is true order by id`,
        [businessId, JSON.stringify(addresses)],
      )
      // Deleting succeeds once per identity. If an update has made two rows equal, only the one
      // with the lower id is given back, and neither is inserted again.
      const known = same.filter(address => missing.delete(identityOf(address)))
      // When nothing is missing, the list is empty and the insert adds no row.
      const added = await records.query<Address>(
        `insert into print_addresses (business_id, shop_name, street, city, phone)
         select $1, * from ${GIVEN}
         returning ${COLUMNS}`,
        [businessId, JSON.stringify([...missing.values()])],
      )
      return [...known, ...added]
    })
  }

  const sendBook = (reply: FastifyReply, businessId: number) =>
    sendJson(reply, 'addresses', readBook(database, businessId))

  app.get(PATH, async (request, reply) => sendBook(reply, await businessOf(request)))

  app.post(`${PATH}/import`, { config: { mostParts: 1_000_000 } }, async (request, reply) => {
    const businessId = await businessOf(request)
    // The list is read and merged before writeRecords is called, so a long one does not hold the
    // lock while it is parsed.
    await addMissing(businessId, await readImport(request.body))
    return sendBook(reply, businessId)
  })

  app.post(PATH, async request => {
    // One address in gives one address out, found or new, so a repeated request gets the row that
    // the first one stored.
    const [address] = await addMissing(await businessOf(request), [namedAddress.parse(request.body)])
    return { address, message: 'Address saved successfully!' }
  })

  app.put(`${PATH}/:id`, async request => {
    const businessId = await businessOf(request)
    const { shop_name, street, city, phone } = namedAddress.parse(request.body)
    // An id of another business and a deleted address both match no row, and get the same 404.
    const [address] = await database.query(
      `update print_addresses set shop_name = $3, street = $4, city = $5, phone = $6
       where business_id = $1 and id = $2 and deleted_at is null returning ${COLUMNS}`,
      [businessId, idForm.parse(request.params).id, shop_name, street, city, phone],
    )
    if (!address) throw new Refusal(404, 'Address not found')
    return { address, message: 'Address updated successfully!' }
  })

  app.delete(`${PATH}/:id`, async request => {
    // The row stays and is only marked as deleted. A repeated request matches nothing, keeps the
    // first time and gets the same answer.
    await database.query(
      'update print_addresses set deleted_at = now() where business_id = $1 and id = $2 and deleted_at is null',
      [await businessOf(request), idForm.parse(request.params).id],
    )
    return { message: 'Address deleted successfully!' }
  })

  app.get(`${PATH}/history`, async request => {
    // An empty name equals the '' in the list and so finds the prints of all shops. A start of 5
    // with 3 boxes ends at 7.
    const history = await database.query(
      `select printed_at, shop_name, box_count, start_box, start_box + box_count - 1 as end_box, phone, address_id
       from address_prints where business_id = $1 and $2 in ('', shop_name)
       order by printed_at desc, id desc limit 100`,
      [await businessOf(request), historyForm.parse(request.query).shop_name],
    )
    return { success: true, history }
  })

  app.post(`${PATH}/print-log`, async request => {
    const businessId = await businessOf(request)
    // Once for all: a clock of a time zone is slow to make.
    const now = printTime()
    // The order of the spread decides: a time sent with the item overrides the common one, and an
    // item without a time keeps it.
    const items = logForm.parse(request.body).items.map(item => ({ printed_at: now, ...item }))
    // The columns must stand in the same order here and in "given", as "select *" fills them by
    // place. A print that the table already holds is passed over, so a device may send its list
    // again.
    await database.query(
      `insert into address_prints (business_id, shop_name, printed_at, start_box, box_count, address_id, phone)
       select $1, * from jsonb_to_recordset($2) as given
         (shop_name text, printed_at text, start_box integer, box_count integer, address_id bigint, phone text)
       on conflict do nothing`,
      [businessId, JSON.stringify(items)],
    )
    return { success: true }
  })
}
