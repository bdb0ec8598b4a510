/*
 * Gives a test the till's own cart, payment and registers to call without drawing the sales
 * screen. Actions on a bill start from a fresh till store for the signed-in user, while bills,
 * tokens and registers live in the device's data and carry over between calls. Work that this
 * device cannot do is answered with false, so the caller can tell it from a failure, which throws.
 */
import { getCurrentUserContext } from '../../app/auth/scope'
import { getRegisterHistory } from '../../app/data/registers/currentSession'
import { openRegister } from '../../app/data/registers/openRegister'
import { getSessionSummary } from '../../app/data/registers/summary'
import { getAllExchangeTokens } from '../../app/data/returns/exchangeTokens'
import { isPaidBill } from '../../app/data/sales/pending/records'
import { getLocalSaleById } from '../../app/data/sales/saleLines'
import { handleRecallToCart } from '../../app/till/bills/recall'
import { putAtEnd } from '../../app/till/cart/bill'
import { removeFromCart } from '../../app/till/cart/operations'
import { handleKeyboardClear } from '../../app/till/cart/typing'
import { payBill } from '../../app/till/payment/payBill'
import { changeBill, createTillStore, type Till } from '../../app/till/screen/tillStore'
import { buildExchangeReturnRows } from '../../app/till/tokens/tokenLines'
import { Refusal } from '../../common/refusal'

export const FLOAT = 1000

async function openTill(): Promise<Till> {
  const { user_id, business_id, branch_id } = await getCurrentUserContext()
  const till = createTillStore({
    id: Number(user_id),
    business_id: Number(business_id),
    branch_id: Number(branch_id),
  })
  // All rights are granted, so no step stops for a missing permission.
  till.setState({ rights: { isOwnerOrAdmin: true, hasPermission: () => true } })
  return till
}

/** Answers the till's question when it is asked. */
async function agreeing(answer: string, work: Promise<unknown>): Promise<void> {
  // Looks every 20 ms, because the question appears at some point while the work is already
  // running. The text must match exactly, and a later question with the same answer is pressed
  // too.
  const press = () => {
    const buttons = [...document.querySelectorAll<HTMLElement>('[role=alertdialog] button')]
    buttons.find(({ textContent }) => textContent === answer)?.click()
  }
  const timer = setInterval(press, 20)
  // The timer stops when the work fails as well; otherwise it would go on answering questions of
  // later steps.
  await work.finally(() => clearInterval(timer))
}

/** What the random test does as a cashier does it, in the till's own cart. */
export const counterServices = {
  /** Recalls a bill, takes all of it off and clears. False when this device may not edit it. */
  async emptyEdit(recalledId: string): Promise<boolean> {
    const till = await openTill()
    const sale = await getLocalSaleById(recalledId)
    if (!sale || !(await handleRecallToCart(till, sale))) return false
    // The lines are read once, before the first removal, and each is taken off by its id, not its
    // place.
    for (const { cart_item_id } of till.getState().bill.lines) removeFromCart(till, cart_item_id)
    await handleKeyboardClear(till)
    if (till.getState().bill.editingSale) throw new Error('The next sale would replace the emptied one.')
    return true
  },

  /** Without new goods. False when this device does not have the token. */
  async cashToken(billId: string, tokenId: string): Promise<boolean> {
    // Makes a repeated call harmless: a bill already paid is not paid out a second time.
    if (await isPaidBill(billId)) return true
    const token = (await getAllExchangeTokens()).find(({ local_id }) => local_id === tokenId)
    if (!token) return false
    await openRegister({ openingCash: FLOAT })
    const till = await openTill()
    // The bill takes the caller's id, by which the check at the end, and any repeat, finds it.
    changeBill(till, bill => putAtEnd({ ...bill, billId }, ...buildExchangeReturnRows(token)))
    const cash = { method_code: 'cash', method_name: 'Cash' }
    await agreeing('Refund', payBill(till, { method: cash, withReceipt: false }))
    return isPaidBill(billId)
  },

  async openSecondDrawer(notes: string): Promise<void> {
    // The notes serve as the drawer's identity, so a repeat opens no further one. Infinity asks
    // for the whole history.
    if ((await getRegisterHistory(Number.POSITIVE_INFINITY)).some(register => register.notes === notes))
      return
    // A refusal by the shop's rules is an accepted outcome here; any other error still fails the
    // test.
    await openRegister({ openingCash: FLOAT, notes, isNew: true }).catch(error => {
      if (!(error instanceof Refusal)) throw error
    })
  },

  /** What should be in each, by its number. */
  async drawers(): Promise<Record<string, number | undefined>> {
    // Keyed by number, so of two registers with the same number only the later in the list would
    // remain.
    const registers = await getRegisterHistory(Number.POSITIVE_INFINITY)
    return Object.fromEntries(
      await Promise.all(
        registers.map(async register => [
          register.register_number,
          (await getSessionSummary(register))?.expectedBalance,
        ]),
      ),
    )
  },
}
