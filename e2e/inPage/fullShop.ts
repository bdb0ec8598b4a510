/*
 * Fills a shop with one call, so that its pages can be looked at with awkward content: long names
 * in three scripts, sums in the millions, and plain small values next to them. Records go through
 * the app's own write functions one after another. The register is opened first, since the sales
 * further down are paid into it.
 */
import { getCurrentUserContext } from '../../app/auth/scope'
import { createCustomer } from '../../app/data/customers/customerWrites'
import { createEmployee } from '../../app/data/employees/employeeWrites'
import { createExpense } from '../../app/data/expenses/expenseWrites'
import { saveHeldBill } from '../../app/data/heldBills/heldBills'
import { createAccount } from '../../app/data/ledger/accounts'
import { createProduct } from '../../app/data/products/productWrites'
import { linkTo } from '../../app/data/records/links'
import { saveRecords } from '../../app/data/records/saveRecords'
import { getCurrentSession } from '../../app/data/registers/currentSession'
import { openRegister } from '../../app/data/registers/openRegister'
import { createSale } from '../../app/data/sales/createSale'
import { setTillSession } from '../../app/data/sales/tillSession'
import { bulkCreateGiftVouchers } from '../../app/data/vouchers/vouchers'
import { setScopeSource } from '../../app/storage/database/scope'
import { formatBusinessDateYmd } from '../../common/time/time'

const TEA = 'Ceylon Cinnamon & Cardamom Breakfast Tea, Extra Special Reserve, 400 g Refill Pouch'
const PEOPLE = [
  'Kankanamalage Don Samaraweera Wickramasinghe Abeysundara',
  'නිමල් පෙරේරා',
  'சுப்பிரமணியம் கந்தசாமி',
  'A. Silva',
]
const SUPPLIERS = ['Lanka Wholesale Importers & Distributors (Private) Limited, Pettah', 'Tea Co']

/** Every page gets something to show: long names and large sums beside short and small ones. */
const services = {
  async fill(): Promise<void> {
    const context = await getCurrentUserContext()
    await openRegister({ openingCash: 1_250_000 })
    for (let index = 0; index < 12; index++) {
      // Three different remainders mix the cases: 0, 4 and 8 are dear, 0, 3, 6 and 9 have the long
      // name, and 0, 5 and 10 the large stock. Number 0 is therefore extreme in every column,
      // while 1 and 2 are plain.
      const [selling_price, average_cost] = index % 4 ? [120 + index, 80] : [1_284_950.5, 990_000.25]
      const product = {
        product_name: index % 3 ? `Soap ${index}` : `${TEA}, No. ${index}`,
        initial_stock: index % 5 ? 40 : 120_000,
        barcode_sticker_status: 'pending',
        barcode_sticker_count: 40,
        selling_price,
        average_cost,
      }
      await createProduct(product, context)
    }
    for (const name of PEOPLE) {
      await createCustomer({ customer_name: name, phone: '0771234567' })
      await createEmployee({ name })
    }
    await createAccount({
      account_name: 'Commercial Bank, Kandy City Centre, Current Account 8001234567',
      opening_balance: 128_495_000.75,
    })
    // Suppliers and their bills are written in one save; each link is made from the supplier
    // record just created. Two suppliers with two bills each give four bills.
    await saveRecords(async records => {
      for (const supplier_name of SUPPLIERS) {
        const link = linkTo('supplier_id', await records.create('suppliers', { supplier_name }))
        for (const bill_amount of [12_849_500.5, 900])
          await records.create('supplier_bills', {
            ...link,
            bill_date: formatBusinessDateYmd(new Date()),
            bill_amount,
          })
      }
    })
    await bulkCreateGiftVouchers({ quantity: 3, value: 5_000 })
    for (const amount of [450, 1_850_000.25])
      await createExpense({
        amount,
        category: 'Electricity',
        notes: `The generator was repaired twice: ${TEA}`,
      })
    for (let index = 0; index < 12; index++) {
      // Sales 0, 4 and 8 are the large ones. Every third is paid by card, so the large sums show
      // up under both methods: 0 by card, 4 and 8 in cash.
      const amount = index % 4 ? 240 : 2_569_901
      // Quick items carry their own name and need no product, so these sales name none of the
      // twelve created above.
      const line = { product_name: index % 4 ? 'Repair' : TEA, is_quick_item: true, quantity: 1 }
      // The payment equals the single line's price, so each sale is paid in full without change.
      await createSale({
        items: [{ ...line, unit_price: amount }],
        payments: [{ method: index % 3 ? 'cash' : 'card', amount }],
      })
    }
    // The total is written out and has to agree with the line: 3 × 1,284,950.5 = 3,854,851.5.
    const held = { product_name: TEA, quantity: 3, unit_price: 1_284_950.5, line_total: 3_854_851.5 }
    await saveHeldBill({ items: [held], notes: 'Comes back after lunch, wants the large pouch' })
  },
}

setScopeSource(getCurrentUserContext)
// Only hands over the function that finds the open register; it is called later, so this may run
// before fill opens one.
setTillSession({ getRegisterSession: getCurrentSession, getCashierName: () => null })
Reflect.set(window, 'fullShopServices', services)
