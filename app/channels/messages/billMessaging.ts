import { useEffect, useRef, useState } from 'react'
import {
  BILL_NOT_SYNCED,
  type GatewayAvailability,
  type GatewayJob,
  WHATSAPP_BILLS_PATH,
} from '../../../common/messages/gateway'
import { Refusal } from '../../../common/refusal'
import { firstText } from '../../../common/text/cleanText'
import { normalizeSmsPhone } from '../../../common/text/phone'
import { authService } from '../../auth/authService'
import { useAuth } from '../../auth/session'
import { callServer } from '../../foundation/api'
import { showToast } from '../../foundation/events'
import { getGeneralSettings } from '../../foundation/generalSettings'
import { useServer } from '../../foundation/reading/useServer'
import type { PrintableBill } from '../../printing/dispatch/printBillReceipt'
import { canSendDeviceSms, openDeviceSms, openWhatsAppChat } from './deviceSms'
import { createQueuer, pathOfBranch, SmsGatewayError } from './smsGatewayService'

const CHECK_EVERY_MS = 5000
/** As long as the server may take. Given up on earlier, it would still send the bill, and staff once more by hand. */
const SERVER_SENDS_WITHIN_MS = 3000
/** Both together stay under five seconds: a browser lets a press open another app for no longer. */
const ASKS_AGAIN_WITHIN_MS = 1800
const LOOK_AGAIN_MS = 500
const SENT_ON_WHATSAPP = 'The bill was sent on WhatsApp.'
const ATTEMPTS = 4
const BETWEEN_ATTEMPTS_MS = 1500

export const SAMPLE_MOBILE: string = import.meta.env.VITE_SAMPLE_MOBILE || '077 123 4567'

export type BillSendResult =
  { transport: 'device' } | { transport: 'gateway'; wasSentBefore: boolean; paused: boolean }

const billText = async (bill: PrintableBill, form: 'sms' | 'whatsapp') =>
  (await import('./billText')).billText(bill, form)

/** Older bills keep it with their payments. */
export const getBillPhone = (bill: PrintableBill) =>
  firstText(
    bill.customer_phone,
    ...[bill, bill.payments, bill.payments_data].map(holder => Object(holder).customer?.phone),
  )

/** The server's own WhatsApp account sends it, where the branch wishes that and the server can. */
async function sendThroughServer(bill: PrintableBill, phone: string): Promise<boolean> {
  if (!phone || !getGeneralSettings().openclawBillServerRelay) return false
  const body = {
    business_id: bill.business_id ?? authService.user?.business_id,
    branch_id: bill.branch_id ?? authService.user?.branch_id,
    sale_number: String(bill.sale_number).replace(/^#/, ''),
    local_id: bill.local_id || undefined,
    phone,
    expected_total: bill.total_amount == null ? undefined : Number(bill.total_amount),
  }
  const asksUntil = Date.now() + ASKS_AGAIN_WITHIN_MS
  while (true) {
    const call = { body, timeoutInMs: SERVER_SENDS_WITHIN_MS }
    const { ok, status } = await callServer(WHATSAPP_BILLS_PATH, call)
    // A bill that was just paid is still on its way to the server.
    if (ok || status !== 409 || Date.now() + LOOK_AGAIN_MS >= asksUntil) return ok
    await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN_MS))
  }
}

/** Gives what to tell the person. With a number that is none, WhatsApp opens all the same and he chooses the chat. */
export async function openBillOnWhatsApp(bill: PrintableBill): Promise<string> {
  const phone = normalizeSmsPhone(getBillPhone(bill))
  if (await sendThroughServer(bill, phone)) return SENT_ON_WHATSAPP
  await openWhatsAppChat(phone, await billText(bill, 'whatsapp'))
  return 'Review and send the bill in WhatsApp.'
}

export async function shareBillOnWhatsApp(bill: PrintableBill): Promise<void> {
  try {
    const note = await openBillOnWhatsApp(bill)
    if (note === SENT_ON_WHATSAPP) showToast(note, { type: 'success' })
  } catch (error) {
    console.error('[WhatsApp] Could not open the bill:', error)
  }
}

/** How the bill of an open dialog goes out as a text: through the branch's phone while that is connected, else from here. */
export function useBillMessaging(shown: PrintableBill | undefined) {
  const { user } = useAuth()
  const branch = {
    business_id: Number(shown?.business_id ?? user?.business_id),
    branch_id: Number(shown?.branch_id ?? user?.branch_id),
  }
  const mayAsk = !!shown && !!user && branch.business_id > 0 && branch.branch_id > 0
  const { data, error } = useServer<GatewayAvailability>(
    mayAsk ? pathOfBranch('availability', branch) : null,
    {
      everyMs: CHECK_EVERY_MS,
    },
  )
  const gateway = !error && data?.connected ? data : null
  const [queue] = useState(createQueuer)
  const billKey = [branch.business_id, branch.branch_id, shown?.sale_number].join('/')
  const latestKey = useRef(billKey)
  useEffect(() => {
    latestKey.current = billKey
  })

  /** A bill that was just paid or changed is still on its way to the server. */
  async function queueBill(body: object, attempt = 1): Promise<GatewayJob> {
    try {
      return await queue('/bills/send', body)
    } catch (error) {
      if (attempt === ATTEMPTS || !(error instanceof SmsGatewayError && error.code === BILL_NOT_SYNCED))
        throw error
    }
    await new Promise(resolve => setTimeout(resolve, BETWEEN_ATTEMPTS_MS))
    if (latestKey.current !== billKey) throw new Refusal('The selected bill changed. Open it again to send.')
    return queueBill(body, attempt + 1)
  }

  async function sendBill(
    bill: PrintableBill,
    phone: string,
    expectedCustomerName = '',
  ): Promise<BillSendResult> {
    if (!gateway) return sendFromDevice(bill, phone)
    const { status, error } = await queueBill({
      ...branch,
      sale_number: String(bill.sale_number).replace(/^#/, ''),
      local_id: bill.local_id || undefined,
      phone,
      expected_customer_name: expectedCustomerName || undefined,
      expected_total: bill.total_amount == null ? undefined : Number(bill.total_amount),
    })
    if (status === 'unknown')
      throw new Refusal(
        'This bill may have been sent already. It is held for review in SMS Gateway settings.',
      )
    // The answer to a request that was repeated after its message had failed.
    if (['failed', 'cancelled', 'expired'].includes(status))
      throw new Refusal(error || 'The bill was not sent. Please send it again.')
    return {
      transport: 'gateway',
      wasSentBefore: ['sent', 'delivered'].includes(status),
      paused: gateway.paused,
    }
  }

  return {
    canSend: gateway !== null || canSendDeviceSms(),
    gatewayConnected: gateway !== null,
    checked: !!shown && (!mayAsk || data !== undefined || error !== undefined),
    sendBill,
  }
}

async function sendFromDevice(bill: PrintableBill, phone: string): Promise<BillSendResult> {
  if (!canSendDeviceSms())
    throw new Refusal('Connect the branch gateway phone to send this bill from the computer.')
  if (!(await openDeviceSms(phone, await billText(bill, 'sms'))))
    throw new Refusal('Could not open the message app.')
  return { transport: 'device' }
}
