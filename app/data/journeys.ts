import { newLocalId } from '../../common/ids'
import { getCurrentUserContext } from '../auth/scope'
import { addOutboxChange } from '../storage/outbox'
import { serverIdOf } from '../storage/records'
import { setScopeSource } from '../storage/scope'
import { findProductRow } from './products/productLookups'
import { createProduct } from './products/productWrites'
import { cashOut } from './registers/cashMovements'
import { closeRegister } from './registers/closeRegister'
import { getCurrentSession } from './registers/currentSession'
import { openRegister } from './registers/openRegister'
import { getSessionSummary } from './registers/summary'
import { createSale } from './sales/createSale'
import { setTillSession } from './sales/tillSession'
import { listShopRows } from './shopRows'

/**
 * What journeys do at a till without its screen. They load this beside the application, which hears of the changes as
 * of those of its own screens; no part of the product imports it.
 */
const services = {
  async addProduct(name: string, stock: number): Promise<string> {
    const context = await getCurrentUserContext()
    const product = await createProduct(
      { product_name: name, selling_price: 100, average_cost: 60, initial_stock: stock },
      context,
    )
    return String(product.local_id)
  },

  /** 0 until the server knows the product. */
  async productId(localId: string): Promise<number> {
    return serverIdOf((await findProductRow(localId)) ?? {})
  },

  async stockOf(id: number): Promise<unknown> {
    return (await findProductRow(id))?.stock
  },

  /** He can sign in as soon as the server has made the hash of his PIN. */
  async addCashier(name: string, pin: string): Promise<void> {
    const { business_id, branch_id } = await getCurrentUserContext()
    const data = { name, is_pos_cashier: true, pos_cashier_pin: pin, business_id, branch_id }
    await addOutboxChange({
      entity: 'employees',
      action: 'create',
      entity_id: null,
      local_id: newLocalId(),
      data,
    })
  },

  async cashiers(): Promise<string[]> {
    const employees = await listShopRows('employees')
    return employees.filter(row => row.pos_cashier_pin_hash).map(({ name }) => String(name))
  },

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
    return (await getSessionSummary())?.expectedBalance ?? null
  },

  async closeRegister(countedCash: number): Promise<void> {
    const register = await getCurrentSession()
    if (register) await closeRegister({ register, countedCash })
  },
}

export type JourneyServices = typeof services

setScopeSource(getCurrentUserContext)
setTillSession({ getRegisterSession: getCurrentSession, getCashierName: () => null })
Reflect.set(window, 'journeyServices', services)
