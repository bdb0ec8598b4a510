/*
 * Lets a journey do till work by calling the data layer directly: products, supplier bills,
 * cashiers, sales and the cash drawer. Loading it first tells the storage who and where the user
 * is and which register session is open, and only then publishes the functions as journeyServices.
 * A product is made under a local id; productId turns that into the server's number, which sell,
 * setPrice and stockOf take.
 */
import { authService } from '../../app/auth/authService'
import { getCurrentUserContext } from '../../app/auth/scope'
import { findProductRow } from '../../app/data/products/productLookups'
import { createProduct, updateLocalProduct } from '../../app/data/products/productWrites'
import { linkTo } from '../../app/data/records/links'
import { listRecords } from '../../app/data/records/listRecords'
import { saveRecords } from '../../app/data/records/saveRecords'
import { cashOut } from '../../app/data/registers/cashMovements'
import { closeRegister } from '../../app/data/registers/closeRegister'
import { getCurrentSession } from '../../app/data/registers/currentSession'
import { openRegister } from '../../app/data/registers/openRegister'
import { getSessionSummary } from '../../app/data/registers/summary'
import { createSale } from '../../app/data/sales/createSale'
import { setTillSession } from '../../app/data/sales/tillSession'
import { serverIdOf } from '../../app/storage/database/records'
import { setAuthorSource, setScopeSource } from '../../app/storage/database/scope'
import { addOutboxChange } from '../../app/storage/outbox/testing'
import { newLocalId } from '../../common/records/ids'

/**
 * What journeys do at a till without its screen. They load this beside the application, which hears of the changes as
 * of those of its own screens; no part of the product imports it.
 */
const services = {
  // The extra fields are spread last, so { selling_price: 250 } replaces the 100. The local id is
  // returned because it exists at once, before the server has given a number.
  async addProduct(name: string, stock: number, fields: object = {}): Promise<string> {
    const context = await getCurrentUserContext()
    const product = await createProduct(
      { product_name: name, selling_price: 100, average_cost: 60, initial_stock: stock, ...fields },
      context,
    )
    return String(product.local_id)
  },

  /** 0 until the server knows the product. */
  async productId(localId: string): Promise<number> {
    return serverIdOf((await findProductRow(localId)) ?? {})
  },

  async setPrice(id: number, selling_price: number): Promise<void> {
    await updateLocalProduct(id, { selling_price })
  },

  async stockOf(id: number): Promise<unknown> {
    return (await findProductRow(id))?.stock
  },

  async billFrom(name: string, bill_amount: number): Promise<void> {
    await saveRecords(async records => {
      // The supplier is matched by his exact name, and the first match is taken. Looking him up
      // and writing the bill happen in the same saveRecords callback.
      const supplier = (await records.list('suppliers')).find(({ supplier_name }) => supplier_name === name)
      await records.create('supplier_bills', {
        ...linkTo('supplier_id', supplier),
        bill_date: '2026-03-05',
        bill_amount,
      })
    })
  },

  /** He can sign in as soon as the server has made the hash of his PIN. */
  async addCashier(name: string, pin: string, rights: object): Promise<void> {
    const { business_id, branch_id } = await getCurrentUserContext()
    // Business and branch come after the rights, so the rights cannot move the cashier to another
    // branch.
    const data = { name, is_pos_cashier: true, pos_cashier_pin: pin, ...rights, business_id, branch_id }
    // The cashier is put straight into the outbox as a change to send, with no server id yet. This
    // function writes no employee row itself.
    await addOutboxChange({
      entity: 'employees',
      action: 'create',
      entity_id: null,
      local_id: newLocalId(),
      data,
    })
  },

  async cashiers(): Promise<string[]> {
    const employees = await listRecords('employees')
    // Those without a PIN hash are left out, so a name appears here only once the hash has reached
    // this device.
    return employees.filter(row => row.pos_cashier_pin_hash).map(({ name }) => String(name))
  },

  // The unit price is fixed at 100 whatever the product costs by then: 3 pieces are paid with 300
  // in cash, even after setPrice.
  async sell(productId: number, quantity: number): Promise<string> {
    const items = [{ product_id: productId, quantity, unit_price: 100 }]
    const { local_id } = await createSale({ items, payments: [{ method: 'cash', amount: 100 * quantity }] })
    return String(local_id)
  },

  async openRegister(openingCash: number): Promise<unknown> {
    return (await openRegister({ openingCash })).register_number
  },

  async takeCash(amount: number): Promise<void> {
    await cashOut({ amount, reason: 'Bank' })
  },

  /** What should be in the open drawer; null where none is open. */
  async expectedCash(): Promise<number | null> {
    // Only a missing value becomes null; an empty drawer still gives 0.
    return (await getSessionSummary())?.expectedBalance ?? null
  },

  async closeRegister(countedCash: number): Promise<void> {
    const register = await getCurrentSession()
    // With no register open this does nothing and does not fail.
    if (register) await closeRegister({ register, countedCash })
  },
}

setScopeSource(getCurrentUserContext)
// Given as a function, so the user is looked up at each asking; it gives undefined while nobody is
// signed in.
setAuthorSource(() => authService.user?.id)
setTillSession({ getRegisterSession: getCurrentSession, getCashierName: () => null })
Reflect.set(window, 'journeyServices', services)
