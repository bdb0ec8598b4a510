/*
 * Checks the console's imports through its routes: how sheets are read, and how products,
 * transactions and supplier bills are booked. importingShop supplies a shop and a platform owner,
 * and its `open` parses a sheet, maps the columns and returns a function that tries or carries out
 * the import. Most cases send the same rows repeatedly or at the same time and then compare what
 * the shop has stored.
 */
import ExcelJS from 'exceljs'
import { expect, test } from 'vitest'
import { SUPPLIER_BILL_IMPORT_FIELDS, TRANSACTION_IMPORT_FIELDS } from '../../../common/console/sheetImports'
import { autoMapColumns } from '../../../common/console/sheets'
import { newShop } from '../../accounts/testing'
import { pushingShop } from '../../sync/push/testing'
import { unique } from '../../testing'
import { newPlatformOwner } from '../testing'
import { postSheet } from './testing'

async function importingShop() {
  const shop = await pushingShop()
  const admin = await newPlatformOwner(shop.server)
  const post = (path: string, file: File, fields?: Record<string, unknown>) =>
    postSheet(shop.server, admin.token, path, file, fields)
  /** Maps the sheet as the screen does, and gives the function that checks or imports it. */
  async function open(prefix: 'transactions' | 'supplier-bills', lines: string[]) {
    const file = new File([lines.join('\n')], 'old.csv')
    const fields = prefix === 'transactions' ? TRANSACTION_IMPORT_FIELDS : SUPPLIER_BILL_IMPORT_FIELDS
    const mapping = autoMapColumns(fields, (await post(`${prefix}/parse`, file)).body.columns)
    const creating = { create_missing_accounts: true, create_missing_suppliers: true }
    // `more` is spread last, so a test can replace the shop or the permissions to create.
    return (dry_run: boolean, more = {}) =>
      post(`${prefix}/import`, file, { mapping, ...shop.place, dry_run, ...creating, ...more })
  }
  return { ...shop, admin, post, open }
}

test('sheets are read as their programs wrote them', async () => {
  const { post } = await importingShop()
  const read = async (content: string | Uint8Array<ArrayBuffer>, name: string, fields = {}) =>
    (await post('products/parse-inventory', new File([content], name), fields)).body

  // The title line is skipped by header_row, leading zeros stay, and a quoted cell keeps its
  // doubled quote and line break. Rows are counted as records, not lines: title 1, header 2, then
  // 3, the empty one 4, and 5.
  expect(
    (
      await read('\ufeffStock\r\nCode;Name\r\n00123;"12"" pipe;\nlong"\r\n;\r\n7;x;', 'a.CSV', {
        header_row: 2,
      })
    ).rows,
  ).toEqual([
    { c1: '00123', c2: '12" pipe;\nlong', __sourceRow: 3 },
    { c1: '7', c2: 'x', __sourceRow: 5 },
  ])
  // Between tabs, quotes inside a cell and commas are plain text.
  expect((await read('Code\tName\n1\t"Best" tea, 1 kg', 'a.tsv')).rows[0].c2).toBe('"Best" tea, 1 kg')
  // A quote that never closes would swallow the rest of the sheet, so it is an error that names
  // its row.
  expect((await read('a,b\n"open,1', 'a.csv')).detail).toContain('Row 2')
  // 128 commas make 129 cells, one more than allowed.
  expect((await read(`a\n${','.repeat(128)}x`, 'a.csv')).detail).toContain('128 columns')
  expect((await read('no zip', 'a.xlsx')).detail).toContain('.xlsx')

  const workbook = new ExcelJS.Workbook()
  workbook.addWorksheet('Cover')
  const goods = workbook.addWorksheet('Goods')
  // Each value has a trap: a date must stay a plain day, 1e-7 must lose its exponent, 0.1 + 0.2
  // its rounding error, and 42 must take the zeros of its number format.
  goods.addRows([
    ['Day', 'Tiny', 'Sum', 'Code'],
    [new Date('2026-03-04'), 1e-7, 0.1 + 0.2, 42],
  ])
  goods.getCell('D2').numFmt = '00000'
  const bytes = new Uint8Array(await workbook.xlsx.writeBuffer())
  // With several sheets and none chosen, the answer names them and asks for a choice.
  expect(await read(bytes, 'a.xlsx')).toMatchObject({
    sheets: ['Cover', 'Goods'],
    detail: expect.any(String),
  })
  expect((await read(bytes, 'a.xlsx', { sheet: 'Goods' })).rows).toEqual([
    { c1: '2026-03-04', c2: '0.0000001', c3: '0.3', c4: '00042', __sourceRow: 2 },
  ])
})

test('products come once however often they are sent, and never over another', async () => {
  const { admin, place, stored, addProduct, push } = await importingShop()
  const row = (item_code: string, more = {}) => ({
    item_code,
    product_name: 'Tea',
    selling_price: 9,
    average_cost: 5,
    initial_stock: 4,
    ...more,
  })
  // Each call has a new batch_id, so a repeated product must be recognised by something other than
  // its batch.
  const send = (...products: object[]) =>
    admin.call('POST', '/api/v1/backoffice/products/import-batch', {
      ...place,
      products,
      batch_id: unique('batch'),
    })
  const barCode = '4791234567891'
  // The two spellings of the category must end as one, and the line break in the name as a blank.
  const first = [
    row('40', { category_name: 'Drinks', product_name: 'Green\ntea' }),
    row('AB', { category_name: 'drinks', initial_stock: -3 }),
  ]

  // Both calls run at the same time, to show that neither adds what the other has just stored. The
  // next answer counts 3, though two of the products were there before.
  await Promise.all([send(...first), send(...first)])
  expect((await send(...first, row(barCode, { initial_stock: 0 }))).body).toEqual({
    success: true,
    created: 3,
  })
  // 'ab' clashes with the stored 'AB' whatever the case. The whole batch is refused, so 'D' is
  // missing from the products below.
  expect(await send(row('D'), row('ab'))).toMatchObject({
    status: 409,
    body: { detail: expect.stringContaining('AB') },
  })
  const [category, another] = await stored('categories')
  const products = await stored('products')
  expect(another).toBeUndefined()
  expect(products).toMatchObject([
    { product_name: 'Green tea', stock: 4, category_id: category?.id },
    { stock: -3, category_id: category?.id },
    { item_code: barCode },
  ])
  // The stock of -3 is booked as 3 going out, and a stock of 0 leaves no movement.
  expect(await stored('stock_movements')).toMatchObject([
    { movement_type: 'in', quantity: 4 },
    { movement_type: 'out', quantity: 3, stock_after: -3 },
  ])

  // The product added here gets 41, which follows 40 and not the long bar code. Once the first 40
  // is deleted, sending it again creates it anew, while 'AB' stays single.
  await addProduct()
  await push([{ entity: 'product', action: 'delete', entity_id: products[0]?.id }])
  await send(...first)
  expect((await stored('products')).map(product => product.item_code)).toEqual(['AB', barCode, '41', '40'])
})

test('transactions are checked, corrected and booked once; equal payments stay two', async () => {
  const { open, stored, storedWithFirst } = await importingShop()
  // The header is row 1, so the two equal payments are rows 2 and 3, and the faulty rows are 5 to
  // 7: a day that does not exist, a negative amount and an unknown type.
  const submit = await open('transactions', [
    'Type,Date,Amount,Status,From,To,Supplier',
    'Payment,31/08/2026,"1,000",completed,Cash,,Lanka Tea',
    'Payment,31/08/2026,"1,000",completed,Cash,,Lanka Tea',
    'Income,2026-08-30,500,Completed,,Bank,',
    'Expense,2026-02-30,12,Completed,,,',
    'Income,2026-08-30,-5,Completed,,Bank,',
    'Gift,2026-08-30,5,Completed,,,',
  ])
  expect((await submit(true)).body).toMatchObject({
    valid: false,
    new: 3,
    error_count: 4,
    issues: [{ row: 5 }, { row: 6 }, { row: 7 }],
  })
  // A sheet with errors is refused as a whole, and not even the supplier of its good rows is
  // created.
  expect((await submit(false)).status).toBe(409)
  expect(await stored('suppliers')).toEqual([])

  const [cash] = await storedWithFirst('accounts')
  // Row 5 gets a real date and an account to pay from, row 6 is dropped for its amount and row 7
  // by its number. That leaves four rows to book.
  const mended = {
    default_from: String(cash?.id),
    row_overrides: { 5: { date: '2026-02-28' } },
    skip_non_positive: true,
    skip_rows: [7],
  }
  // Of two equal imports at the same time, one books all four rows and the other none.
  const both = await Promise.all([submit(false, mended), submit(false, mended)])
  expect(both.map(({ body }) => body.imported).sort()).toEqual([0, 4])
  expect((await submit(true, mended)).body).toMatchObject({
    new: 0,
    already_imported: 4,
    skipped_rows: [6],
    skipped_issue_rows: 1,
  })
  // Cash pays 1000 twice and 12 once, which makes -2012, and the bank receives 500.
  expect(await storedWithFirst('accounts')).toMatchObject([
    { current_balance: -2012 },
    { account_name: 'Bank', current_balance: 500 },
  ])
  expect(await stored('suppliers')).toHaveLength(1)
})

test('what was imported and deleted can be imported again, once', async () => {
  const { open, stored, push } = await importingShop()
  const sheets = {
    transaction: await open('transactions', [
      'Type,Date,Amount,Status,To',
      'Income,2020-01-05,500,Completed,Bank',
    ]),
    supplier_bill: await open('supplier-bills', [
      'Bill ID,Supplier,Amount,Date',
      `${unique('OLD')},Lanka Tea,100,2020-01-05`,
    ]),
  }
  for (const [entity, submit] of Object.entries(sheets)) {
    const kind = `${entity}s` as 'transactions' | 'supplier_bills'
    // Each pass leaves one more deleted record with the same content behind, so three passes show
    // that this works beyond the first return.
    for (let round = 0; round < 3; round++) {
      expect((await submit(false)).body).toMatchObject({ imported: 1 })
      expect((await submit(true)).body).toMatchObject({ new: 0, already_imported: 1 })
      const [row] = await stored(kind)
      await push([{ entity, action: 'delete', entity_id: row?.id }])
      expect(await stored(kind)).toEqual([])
    }
  }
})

test('a bill stays as it is, and is not imported into a second shop', async () => {
  const { open, stored, server } = await importingShop()
  // The bill's id must be new in each run, because the check for other targets looks beyond this
  // shop.
  const [id, other] = [unique('bill'), await newShop(server)]
  const bills = (amount: number) =>
    open('supplier-bills', [
      'Bill ID,Supplier,Amount,Date,Photos',
      `${id},Lanka Tea,${amount},2026-08-01,"[""https://a.lk/1.jpg""]"`,
    ])
  const [first, changed] = [await bills(700), await bills(900)]
  // The supplier does not exist yet, so without leave to create it the bill cannot be imported.
  expect((await first(true, { create_missing_suppliers: false })).body.valid).toBe(false)
  expect((await first(false)).body).toMatchObject({ imported: 1, suppliers_created: 1 })
  // The same bill with another amount is reported as a difference, but the stored 700 stays.
  expect((await changed(true)).body).toMatchObject({ new: 0, already_imported: 1, existing_differences: 1 })
  expect(await stored('supplier_bills')).toMatchObject([
    {
      bill_id: id,
      bill_number: id,
      bill_amount: 700,
      bill_images: ['https://a.lk/1.jpg'],
      created_at: '2026-08-01T12:00:00.000Z',
    },
  ])

  const there = { business_id: other.businessId, branch_id: other.branchId }
  // The bill of 700 is already in the first shop, so here it counts as a sheet sent to the wrong
  // place.
  expect((await first(true, there)).body).toMatchObject({
    valid: false,
    target_conflicts: 1,
    other_targets: [{ count: 1 }],
  })
  // With an amount of 900 the same id no longer matches the bill in the first shop, and it passes
  // as a bill of its own.
  expect((await changed(true, there)).body).toMatchObject({ valid: true, new: 1 })
})
