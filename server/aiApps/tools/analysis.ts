/*
 * Lets an AI app read the records of a shop for analysis. Each kind of record is mapped to an SQL
 * source, and the grant chooses between a smaller and a wider map. The keys of that map become the
 * choices for `kind`, so what the app may name is also what it may read. `read_records` wraps the
 * chosen source in one statement that goes on by id within limits of rows and bytes, and takes out
 * withheld fields before it answers.
 */
import { z } from 'zod'
import { getSlDayBoundsMs } from '../../../common/time/time'
import { VOUCHER_CODE_PATTERN } from '../../../common/vouchers/codePattern'
import { listManagedBranches } from '../../accounts/managedBranches'
import { RECORD_JSON } from '../../records/read'
import { id, type Toolbox } from './toolbox'

/**
 * A row without a branch counts as belonging to the branch asked for, since `coalesce` then puts
 * `$2` in its place. The table name goes in as text, so it must come from the fixed lists below
 * and never from a caller.
 */
const ofBranch = (table: string) =>
  `select id, created_at, ${RECORD_JSON} as json from ${table}
    where business_id = $1 and coalesce(branch_id, $2) = $2 and deleted_at is null`

/** `$2` must occur in every statement. */
const OF_BUSINESS = 'where business_id = $1 and $2::bigint > 0'

const shared = (table: string) =>
  `select id, created_at, ${RECORD_JSON} as json from ${table} ${OF_BUSINESS} and deleted_at is null`

const each = (source: (table: string) => string, ...tables: string[]) =>
  Object.fromEntries(tables.map(table => [table, source(table)]))

const OF_ONE_BRANCH = {
  ...each(ofBranch, 'sales', 'sale_items', 'sale_payments', 'refunds', 'products', 'stock_movements'),
  ...each(ofBranch, 'supplier_bills', 'customer_payments', 'expenses', 'accounts', 'transactions'),
  ...each(shared, 'customers', 'suppliers'),
}

/**
 * Adds staff records, online orders and vouchers. The tables read through `ofBranch` still keep to
 * the one branch in `$2`; orders and vouchers are read for the whole business.
 */
const OF_ALL_BRANCHES = {
  ...OF_ONE_BRANCH,
  ...each(ofBranch, 'employees', 'timecards', 'salary_payments', 'employee_loans'),
  online_orders: `select id, created_at, (agreed || jsonb_build_object('id', id, 'order_number', order_number,
                    'status', status, 'created_at', created_at))::text as json from shop_orders ${OF_BUSINESS}`,
  gift_vouchers: `select id, issued_at as created_at, (to_jsonb(gift_vouchers) - 'code')::text as json
                    from gift_vouchers ${OF_BUSINESS}`,
}

/** What opens a till or pays a bill, and pictures of people and papers. */
const WITHHELD = /^_|(^|_)(pin|qr|photo|pictures?|images?|nic)(_|$)|(^|voucher_)code$/
const EVERY_VOUCHER_CODE = new RegExp(VOUCHER_CODE_PATTERN, 'gi')

/** Everybody's sales wait while they are read through. */
const PORTION_BYTES = 1_000_000

/**
 * Voucher codes are masked in the text before it is parsed, so those inside free notes go too.
 * Then fields are dropped by name at every depth, as a reviver that returns undefined removes the
 * property: `product_images` and `code` go, `barcode` stays.
 */
function withoutSecrets(json: string): unknown {
  const masked = json.replace(EVERY_VOUCHER_CODE, 'GV-XXXX')
  return JSON.parse(masked, (name, value) => (WITHHELD.test(name) ? undefined : value))
}

export function offerAnalysis({ offer, grant }: Toolbox): void {
  // Either right over several branches is enough for this tool, even where analysis itself is not
  // allowed.
  if (grant.allow_multi_analysis || grant.allow_multi_manage)
    offer('list_branches', {
      about: 'The businesses and branches that other tools may be pointed at.',
      does: 'looks up',
      takes: {},
      run: (_given, { database }) => listManagedBranches(database, grant),
    })
  if (!grant.allow_analysis) return

  const sources: Record<string, string> = grant.allow_multi_analysis ? OF_ALL_BRANCHES : OF_ONE_BRANCH
  offer('read_records', {
    about:
      'Reads records for analysis, at most 200 at a time: ask on until there are none. `from` and `to` are the days on which they were made, in the shop’s time.',
    does: 'analyses',
    takes: {
      kind: z.enum(Object.keys(sources)),
      from: z.iso.date().optional(),
      to: z.iso.date().optional(),
      after_id: id.optional().describe('The last id of those before'),
    },
    // The days become moments in the timezone of the place, from the start of `from` to the end of
    // `to`. One left out leaves that side open.
    async run({ kind, from, to, after_id = 0 }, { database, place, timezone }) {
      // `bytes_before` counts the rows ahead of a row and not the row itself, so the first one
      // comes back however large it is, and an empty answer does mean the end. Rows of 700,000,
      // 200,000 and 300,000 bytes have 0, 700,000 and 900,000 before them and all come; a fourth
      // has 1,200,000 before it and waits for the next call.
      const rows = await database.query<{ json: string }>(
        `select json from (
           select id, json, sum(octet_length(json)) over (order by id) - octet_length(json) as bytes_before from (
             select id, json from (${sources[kind]}) source
              where id > $3 and created_at between $4 and $5 order by id limit 200) asked
         ) measured where bytes_before < ${PORTION_BYTES} order by id`,
        [
          ...[place.business_id, place.branch_id, after_id],
          from ? new Date(getSlDayBoundsMs(from, timezone).startMs) : '-infinity',
          to ? new Date(getSlDayBoundsMs(to, timezone).endMs) : 'infinity',
        ],
      )
      return rows.map(row => withoutSecrets(row.json))
    },
  })
}
