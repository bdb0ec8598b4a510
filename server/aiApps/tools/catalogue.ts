/*
 * Lets an AI app find, add and change the products of a branch. Each tool first asks for the
 * member's right to do so. The two that write do their work inside `writeAt` and read the product
 * again at the end, so the app is shown what was stored and not what it sent.
 */
import { z } from 'zod'
import { requireRight } from '../../accounts/rights'
import { Refusal } from '../../http/refusal'
import { type RecordRow, toRecord } from '../../records/read'
import { id, quantity, request_key, rupees, type Toolbox, words } from './toolbox'
import { findRepeated, requireProduct, showProduct, writeAt } from './workplace'

const details = z.object({
  product_name: words.min(1),
  selling_price: rupees,
  barcode: words.optional(),
  unit: words.optional().describe('Such as pcs or kg'),
})

export function offerCatalogue({ offer, localId }: Toolbox): void {
  offer('search_products', {
    about: 'Finds products of the branch by a part of their name, by barcode or by item code.',
    does: 'looks up',
    takes: { query: words.default(''), after_id: id.optional().describe('The last id of the 50 before') },
    async run({ query, after_id = 0 }, { database, place, member }) {
      requireRight(member, 'products', 'view')
      // `strpos` takes the query as plain text, so `%` and `_` are no wildcards. A name matches by
      // any part in upper or lower case, a barcode or item code only as a whole. Products without
      // a branch are found from every branch of the business.
      const rows = await database.query<RecordRow>(
        `select * from products
          where business_id = $1 and coalesce(branch_id, $2) = $2 and deleted_at is null and id > $4
            and (strpos(lower(data->>'product_name'), lower($3)) > 0 or $3 in (data->>'barcode', data->>'item_code'))
          order by id limit 50`,
        [place.business_id, place.branch_id, query, after_id],
      )
      return rows.map(row => showProduct(toRecord<'products'>(row)))
    },
  })

  offer('add_product', {
    about: 'Adds a product to the branch. Search first, so that none is there twice.',
    does: 'changes',
    takes: {
      ...details.shape,
      cost_price: rupees.optional(),
      initial_stock: quantity.optional(),
      request_key,
    },
    run({ request_key, ...fields }, at) {
      requireRight(at.member, 'products', 'add')
      return writeAt(at, async writer => {
        // The look for an earlier call and the `create` below use the same local id, made from the
        // app's `request_key`; the two must stay alike. The name goes along as what a repeated
        // call should have in common with the first.
        await findRepeated(writer, 'products', localId(request_key), { product_name: fields.product_name })
        const made = await writer.create('products', localId(request_key), { ...fields, is_active: true })
        return showProduct(await requireProduct(writer.records, at.place, made))
      })
    },
  })

  offer('update_product', {
    about: 'Changes the name, selling price, barcode or unit of a product. What is left out stays.',
    does: 'changes',
    takes: { product_id: id, ...details.partial().shape },
    run({ product_id, ...fields }, at) {
      requireRight(at.member, 'products', 'edit')
      // Every field but the id may be left out, so a call can fit the form and still change
      // nothing. It is refused before a write begins.
      if (Object.keys(fields).length === 0) throw new Refusal(422, 'Name what is to change.')
      return writeAt(at, async ({ records, update }) => {
        // Asked for by place ahead of the update, which itself is given only the id. The second
        // call, after it, reads the new values for the answer.
        await requireProduct(records, at.place, product_id)
        await update('products', product_id, fields)
        return showProduct(await requireProduct(records, at.place, product_id))
      })
    },
  })
}
