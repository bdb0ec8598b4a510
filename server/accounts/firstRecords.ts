import type { Branch } from '../../common/records/kinds'
import { BUILT_IN_METHODS, builtInMethodId } from '../../common/register/methodAccounts'
import type { Database } from '../database/database'
import { findAlike } from '../records/effects/find'
import { type RecordWriter, writeRecords } from '../records/write'

type BranchIds = Pick<Branch, 'business_id' | 'id'>

/** What every branch starts with: the built-in payment methods and an account for its cash. Gives only what it lacks. */
export async function giveFirstRecords(records: RecordWriter, { business_id, id }: BranchIds): Promise<void> {
  const place = { business_id, branch_id: id }
  // Deleted ones count: an owner who has removed the account does not get it again.
  const [known] = await records.query(
    'select from accounts where business_id = $1 and branch_id = $2 limit 1',
    [business_id, id],
  )
  const cash = known
    ? undefined
    : await records.create('accounts', {
        ...place,
        local_id: `account-${id}-cash`,
        account_name: 'Cash',
        account_type: 'Asset',
        opening_balance: 0,
        current_balance: 0,
        status: 'active',
      })

  const methods = await findAlike(records, 'pos_v3_payment_methods', place, {})
  for (const [display_order, method] of BUILT_IN_METHODS.entries()) {
    const code = method.method_code
    if (methods.some(({ method_code }) => method_code === code)) continue
    await records.create('pos_v3_payment_methods', {
      ...place,
      ...method,
      // Devices give it "*" for as long as no method of the shop's own has that key.
      ...(code === 'credit_sale' && { shortcut: null }),
      // From the first close on, the account shows what the drawer took, and suppliers whom it paid are owed no more.
      ...(code === 'cash' &&
        cash && { ledger_account_id: cash.record.id, primary_deduct_supplier_payment: true }),
      local_id: builtInMethodId(id, code),
      display_order,
      is_active: true,
    })
  }
}

/**
 * For branches that were made before there were such records. Not a migration: devices must hear of them. Every start
 * waits for it, and a business may have thousands of branches: so each table is read once, and not once for each.
 */
export async function completeBranches(database: Database): Promise<void> {
  const branches = await database.query<BranchIds>(
    `select branch.business_id, branch.id from branches branch
       left join (select distinct business_id, branch_id from accounts) account
         on account.business_id = branch.business_id and account.branch_id = branch.id
       left join (select business_id, branch_id, count(distinct data->>'method_code') as count
                    from pos_v3_payment_methods
                   where deleted_at is null and data->>'method_code' = any($1) group by 1, 2) method
         on method.business_id = branch.business_id and method.branch_id = branch.id
      where deleted_at is null and (account.branch_id is null or coalesce(count, 0) < cardinality($1::text[]))`,
    [BUILT_IN_METHODS.map(method => method.method_code)],
  )
  for (const branch of branches)
    await writeRecords(database, branch.business_id, records => giveFirstRecords(records, branch))
}
