/*
 * Exercises the writing of suppliers and their bank accounts against a real offline database. The
 * tests look at the outbox as well as at the records, since what is queued for the server matters
 * as much as what is stored. Each starts with an empty database and a signed-in user.
 */
import { beforeEach, expect, test } from 'vitest'
import { shop, signIn } from '../../auth/testing'
import { contents, expectAllOrNothing, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { listRecords } from '../records/listRecords'
import { createSupplier, deleteSupplier, updateSupplier } from './supplierWrites'

/**
 * Every field empty is an instruction to remove the account. Leaving the argument out is
 * different: then the account is not touched.
 */
const noAccount = { bankId: null, bankName: '', accountHolderName: '', accountNumber: '', branchName: '' }
const account = { ...noAccount, bankId: 4, bankName: 'Sampath Bank', accountNumber: ' 0012 ' }
const accounts = () => listRecords('bank_account_profiles')

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
})

test('what was typed is tidied, and an edit sends only what it was given', async () => {
  const typed = {
    supplier_name: ' Acme ',
    supplier_code: 'A-7 ',
    email: ' Sales@Acme.LK ',
    phone: ' ',
    payment_terms: '0',
  }
  // A blank phone becomes null, while the payment terms "0" are text and survive. The country was
  // not typed, so it takes the default.
  expect(await createSupplier(typed, noAccount)).toMatchObject({
    supplier_name: 'Acme',
    supplier_code: 'A-7',
    email: 'sales@acme.lk',
    phone: null,
    payment_terms: '0',
    country: 'Sri Lanka',
    credit_limit: 0,
  })
  await fill({ tables: [row('suppliers', 12, { supplier_name: 'Tea House', country: 'India' })] })
  await updateSupplier('12', { country: '' })
  const { outbox } = await contents()
  expect(outbox).toHaveLength(2)
  // Compared exactly, so that a name or any other unchanged field in the update would fail the
  // test. An emptied country becomes null here; the default is for new suppliers only.
  expect(outbox.find(({ action }) => action === 'update')?.data).toEqual({
    country: null,
    ...shop,
    updated_at: expect.any(String),
  })
})

test('a supplier without a name, and an edit of one who is gone, are refused', async () => {
  await expect(createSupplier({ supplier_name: ' ' })).rejects.toThrow('Supplier name is required')
  const supplier = await createSupplier({ supplier_name: 'Acme' })
  await expect(updateSupplier(supplier, { supplier_name: ' ' })).rejects.toThrow('Supplier name is required')
  await deleteSupplier(supplier)
  await expect(updateSupplier(supplier, { phone: '1' })).rejects.toThrow('Supplier not found')
})

test('a supplier and his bank account are stored together or not at all', async () => {
  await expectAllOrNothing(() => createSupplier({ supplier_name: 'Acme' }, account), 2)
})

test('a supplier has one bank account, which only emptied fields remove and no namesake takes', async () => {
  const supplier = await createSupplier({ supplier_name: 'Acme' }, account)
  // This edit carries the bank's name without its id, and the id 4 from the creation is expected
  // to remain.
  await updateSupplier(supplier, {}, { ...account, bankId: null, branchName: 'Kandy' })
  await updateSupplier(supplier, { phone: '1' })
  // Same name in another case, with an empty account: it must not remove the account of the first
  // Acme.
  await createSupplier({ supplier_name: 'acme' }, noAccount)
  // The holder's name was left empty, and the supplier's name is expected in its place.
  expect(await accounts()).toMatchObject([
    { bank_id: 4, account_details: { account_number: '0012', account_holder_name: 'Acme', branch: 'Kandy' } },
  ])
  await updateSupplier(supplier, {}, noAccount)
  expect(await accounts()).toEqual([])
})

test('an older account is found by the name, in this branch only, and stays his under a new one', async () => {
  // These details hold no supplier id, so only the name can lead to the account, and it differs in
  // case and by a trailing space.
  const account_details = JSON.stringify({ account_holder_type: 'supplier', supplier_name: 'ACME ' })
  await fill({
    tables: [
      row('suppliers', 12, { supplier_name: 'Acme' }),
      row('bank_account_profiles', 1, { account_details, branch_id: 99 }),
      row('bank_account_profiles', 2, { account_details }),
      // A payment has named another one since.
      row('bank_account_profiles', 10, { account_details }),
    ],
  })
  await updateSupplier(12, { supplier_name: 'Acme Ltd' })
  // The lengths must agree too, so neither the account of branch 99 nor number 10 was written. The
  // account now carries the supplier's id beside the new name.
  expect((await contents()).outbox).toMatchObject([
    { entity_id: 12 },
    { entity_id: 2, data: { account_details: { supplier_id: 12, supplier_name: 'Acme Ltd' } } },
  ])
})
