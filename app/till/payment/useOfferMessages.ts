/*
 * Sends the paid bill by message or WhatsApp and puts the outcome where the cashier can still see
 * it. A press calls `send` directly, while a `toSend` on the offer reaches it through an effect.
 * `send` may first ask for a customer with a phone number; otherwise it delivers and writes a note
 * into the offer, or shows a toast or fault if that dialog has gone. `isRunning` keeps two
 * deliveries from overlapping.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { normalizeSmsPhone } from '../../../common/text/phone'
import { getCurrentUserContext } from '../../auth/scope'
import {
  type BillSendResult,
  openBillOnWhatsApp,
  useBillMessaging,
} from '../../channels/messages/billMessaging'
import type { SaleWithItems } from '../../data/sales/saleLines'
import { requirePosWriteScope } from '../../data/tillScope'
import { showTillFault, showTillToast } from '../screen/feedback'
import { closeLayer, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { changeOffer } from './completeSale'
import type { SaleOffer, Sending } from './saleOffer'

/**
 * The device case goes first: there the text is merely open in Messages, whatever `wasSentBefore`
 * says.
 */
function noteOf(result: BillSendResult): string {
  if (result.transport === 'device') return 'The complete bill is open in Messages.'
  return result.wasSentBefore
    ? 'This bill has already been sent to that number.'
    : 'The complete bill is queued through the branch phone.'
}

/** Sends the bill that was just paid: on a press, by the branch's setting, or once its customer is named. */
export function useOfferMessages(till: Till, { billId, sale, toSend }: SaleOffer) {
  const { canSend, checked, sendBill } = useBillMessaging(sale)
  const [running, setRunning] = useState<Sending['way'] | null>(null)
  // The state shows progress but changes with the next render; the ref stops a second press at
  // once.
  const isRunning = useRef(false)
  // Compared by bill, as the dialog may meanwhile belong to the next sale.
  const isShown = () =>
    till.getState().layers.some(layer => layer.name === 'saleComplete' && layer.data.billId === billId)

  async function deliver(sale: SaleWithItems, way: Sending['way']): Promise<string> {
    // Inside the caller's `try`, so a refusal here becomes a note and nothing is sent.
    requirePosWriteScope(await getCurrentUserContext(), till.scope)
    if (way === 'message')
      return noteOf(await sendBill(sale, sale.customer_phone ?? '', sale.customer_name ?? ''))
    return openBillOnWhatsApp(sale)
  }

  async function send({ way, isFromForm }: Sending): Promise<void> {
    if (!sale || isRunning.current) return
    // Each note also clears `toSend`, so the request is used up and does not fire again.
    const tell = (note: string) => changeOffer(till, billId, { note, toSend: undefined })
    if (way === 'message' && !canSend)
      return tell('Connect the branch SMS gateway to send a message from this device.')
    tell('')
    // What an employee owes must not land on a customer's account.
    if (!normalizeSmsPhone(sale.customer_phone) && !sale.employee_id)
      return openLayer(till, 'saleCustomer', { billId, sale, way })
    // Set after the early returns, which have no `finally` to release it.
    isRunning.current = true
    setRunning(way)
    // The next customer need not wait for the answer, so the dialog may be gone by then.
    try {
      const note = await deliver(sale, way)
      // Once closed, the dialog is no longer shown, so the note below goes to a toast.
      if (isFromForm && way === 'message' && isShown()) closeLayer(till, 'saleComplete')
      if (isShown()) tell(note)
      else showTillToast(note)
    } catch (error) {
      const note = (error instanceof Error && error.message) || 'Could not finish this action.'
      if (isShown()) tell(note)
      else showTillFault(`Bill #${sale.sale_number}: ${note}`, 6000)
    } finally {
      isRunning.current = false
      setRunning(null)
    }
  }

  // Sees the latest sale and `canSend` without making the effect run again when they change.
  const onAsked = useEffectEvent(send)
  // A message waits for `checked`, or `canSend` might be judged too early; WhatsApp does not
  // depend on it.
  const due = toSend && (toSend.way === 'whatsapp' || checked) ? toSend : null
  useEffect(() => {
    if (due) void onAsked(due)
  }, [due])

  // `send` lets an employee without a number past the customer form, so messaging is switched off
  // here instead.
  const hasNoWayToNumber = !!sale?.employee_id && !normalizeSmsPhone(sale.customer_phone)
  return { canSend: canSend && !hasNoWayToNumber, running, send }
}
