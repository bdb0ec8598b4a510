/*
 * Lets an AI app move the stock of a branch and handle the bills of its suppliers. Stock is
 * changed by writing a `stock_movements` record, whose quantity is positive while `movement_type`
 * gives the direction; the new stock is then read back from the product. A supplier bill is stored
 * first and its lines follow as movements that carry its id, by which `review_supplier_bills` puts
 * them together again. The writing tools look for an earlier call under the same `request_key`
 * before they write.
 */
import { z } from 'zod'
import { groupBy } from '../../../common/groupBy'
import { moveStock } from '../../../common/products/stock'
import { hasPermission } from '../../../common/staff/permissions'
import { readNumber } from '../../../common/text/numbers'
import { type Member, requireRight } from '../../accounts/rights'
import { Refusal } from '../../http/refusal'
import { findRecord, type RecordRow, toRecord } from '../../records/read'
import { id, quantity, request_key, rupees, type Toolbox, words } from './toolbox'
import { findRepeated, pick, requireProduct, showProduct, type Writer, writeAt } from './workplace'

const BILL_FIELDS = ['id', 'supplier_id', 'bill_number', 'bill_date', 'bill_amount', 'description']

/**
 * Either right will do. Whoever may adjust stock at the till passes at once; for others the right
 * to edit products decides, and its refusal is the one they see.
 */
function requireStockRight(member: Member): void {
  if (!hasPermission(member.role, member.grants, 'pos', 'adjust_stock'))
    requireRight(member, 'products', 'edit')
}

/**
 * Only numbers like `Bill-09`, in upper or lower case, take part; for one like `INV-5` the pattern
 * gives null, which `max` ignores. After `Bill-09` comes `Bill-10`, and a branch without such
 * bills begins at `Bill-01`. Six digits at most keep the cast to integer from overflowing, and
 * `String.raw` keeps the backslash of the pattern.
 */
async function nextBillNumber({ records, place }: Writer): Promise<string> {
  const [row] = await records.query<{ last: number | null }>(
    String.raw`select max(substring(data->>'bill_number' from '(?i)^bill-(\d{1,6})$')::integer) as last
                 from supplier_bills where business_id = $1 and branch_id = $2 and deleted_at is null`,
    [place.business_id, place.branch_id],
  )
  return `Bill-${String((row?.last ?? 0) + 1).padStart(2, '0')}`
}

export function offerStock({ offer, localId }: Toolbox): void {
  offer('change_stock', {
    about: 'Receives or removes a quantity of a product, or saves the quantity that was counted.',
    does: 'changes',
    takes: {
      product_id: id,
      action: z.enum(['receive', 'remove', 'count']),
      quantity,
      cost: rupees.optional().describe('Of one received unit, in rupees'),
      notes: words.optional(),
      request_key,
    },
    run({ product_id, action, quantity, cost, notes, request_key }, at) {
      requireStockRight(at.member)
      return writeAt(at, async writer => {
        const read = () => requireProduct(writer.records, at.place, product_id)
        const product = await read()
        // What a repeated call must have in common with the first. For a count only the product is
        // compared, because the movement holds the difference and not the quantity that was
        // counted.
        const same = {
          product_id,
          ...(action !== 'count' && { quantity, movement_type: action === 'receive' ? 'in' : 'out' }),
        }
        // A repeated call moves nothing again and shows the product as it stands now.
        if (await findRepeated(writer, 'stock_movements', localId(request_key), same))
          return showProduct(product)
        // Stock that is missing or cannot be read as a number counts as 0.
        const stock = readNumber(product.stock) ?? 0
        if (action === 'remove' && quantity > stock)
          throw new Refusal(422, 'Cannot remove more than available stock')
        // The signed change. A count is turned into the difference from the present stock: 12
        // counted where 15 are recorded gives -3, which is written below as 3 `out`.
        const change = { receive: quantity, remove: -quantity, count: moveStock(quantity, -stock) }[action]
        // A count that agrees with the stock, or a quantity of 0, writes no movement at all.
        if (change !== 0)
          await writer.create('stock_movements', localId(request_key), {
            product_id,
            movement_type: change > 0 ? 'in' : 'out',
            quantity: Math.abs(change),
            cost: action === 'receive' ? cost : undefined,
            notes: `AI app (${action})${notes ? `: ${notes}` : ''}`,
          })
        return showProduct(await read())
      })
    },
  })

  offer('review_supplier_bills', {
    about: 'The suppliers, and the newest 50 supplier bills of the branch with the goods received on them.',
    does: 'looks up',
    takes: { supplier_id: id.optional(), skip: z.number().int().min(0).default(0) },
    async run({ supplier_id, skip }, { database, place, member }) {
      requireRight(member, 'suppliers', 'view')
      // Without a `supplier_id` the first half of the condition lets all suppliers through. The id
      // is compared as text because `->>` gives text. Bills made at the same moment are ordered by
      // id, so that `skip` goes on without gaps between pages.
      const bills = await database.query<RecordRow>(
        `select * from supplier_bills
          where business_id = $1 and branch_id = $2 and deleted_at is null
            and ($3::text is null or data->>'supplier_id' = $3) order by created_at desc, id desc limit 50 offset $4`,
        [place.business_id, place.branch_id, supplier_id, skip],
      )
      // One query brings the lines for all bills of the page, instead of one for each bill.
      const lines = await database.query<RecordRow>(
        `select data from stock_movements where business_id = $1 and data->>'bill_id' = any($2) and deleted_at is null`,
        [place.business_id, bills.map(bill => String(bill.id))],
      )
      // The ids inside `data` become numbers here, since a text key would not match `bill.id` in
      // the lookup below.
      const linesOf = groupBy(lines, ({ data }) => Number(data.bill_id))
      const suppliers = await database.query(
        `select id, data->'supplier_name' as supplier_name from suppliers
          where business_id = $1 and deleted_at is null order by id`,
        [place.business_id],
      )
      return {
        suppliers,
        bills: bills.map(bill => ({
          ...pick(toRecord(bill), BILL_FIELDS),
          lines: (linesOf.get(bill.id) ?? []).map(({ data }) =>
            pick(data, ['product_id', 'movement_type', 'quantity', 'cost']),
          ),
        })),
      }
    },
  })

  offer('add_supplier_bill', {
    about:
      'Adds a supplier bill and receives its lines into stock, all or nothing. Have the user confirm the lines first.',
    does: 'changes',
    takes: {
      supplier_id: id,
      bill_date: z.iso.date(),
      bill_amount: rupees.positive(),
      description: words.optional(),
      lines: z.array(z.object({ product_id: id, quantity: quantity.positive(), cost: rupees })).max(200),
      lines_confirmed: z.literal(true).describe('The user has confirmed these lines'),
      request_key,
    },
    // `lines_confirmed` is taken out here only so that it is not stored with the bill. Two rights
    // are asked for, as the bill concerns a supplier and its lines change stock.
    run({ lines, lines_confirmed, request_key, ...fields }, at) {
      requireRight(at.member, 'suppliers', 'view')
      requireStockRight(at.member)
      const { supplier_id, bill_amount } = fields
      return writeAt(at, async writer => {
        const earlier = await findRepeated(writer, 'supplier_bills', localId(request_key), {
          supplier_id,
          bill_amount,
        })
        // The earlier bill is returned before anything is written, so a repeated call adds neither
        // a second bill nor its goods.
        if (earlier) return pick(earlier, BILL_FIELDS)
        const supplier = await findRecord(writer.records, 'suppliers', at.place.business_id, supplier_id)
        if (!supplier || supplier.deleted_at) throw new Refusal(404, `There is no supplier ${supplier_id}.`)
        // Numbered inside the same `writeAt` that stores the bill, and only after the supplier was
        // found.
        const bill = { ...fields, bill_number: await nextBillNumber(writer) }
        const bill_id = await writer.create('supplier_bills', localId(request_key), {
          ...bill,
          bill_images: [],
        })
        // The bill must exist by now, as each line carries its id. A product that is refused here
        // may come after the bill and some lines were written, so all or nothing rests on the
        // fault leaving `writeAt`; do not catch it in the loop.
        for (const [index, line] of lines.entries()) {
          await requireProduct(writer.records, at.place, line.product_id)
          const movement = {
            ...line,
            movement_type: 'in',
            supplier_id,
            bill_id,
            notes: `AI app - Bill: ${bill.bill_number}`,
          }
          // One `request_key` serves for the whole bill, so the position sets the lines apart: the
          // first two end in `-line-0` and `-line-1`, even when both name the same product.
          await writer.create('stock_movements', `${localId(request_key)}-line-${index}`, movement)
        }
        return { id: bill_id, ...bill }
      })
    },
  })
}
