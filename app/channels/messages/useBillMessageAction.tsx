/*
 * Gives a stored bill its "Message" button, the dialog that asks for a number and a notice of the
 * outcome, as parts for the caller to place. A press sends at once when the bill already holds a
 * usable number and falls back to the dialog when it doesn't or when that send fails. Both ways go
 * through `send`, so they share one task with its busy state and fault.
 */
import { useState } from 'react'
import { normalizeSmsPhone } from '../../../common/text/phone'
import type { PrintableBill } from '../../printing/dispatch/printBillReceipt'
import { Button } from '../../ui/controls/Button'
import { FormDialog } from '../../ui/form/FormDialog'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { type BillSendResult, getBillPhone, SAMPLE_MOBILE, useBillMessaging } from './billMessaging'

function noticeOf(result: BillSendResult): string {
  if (result.transport === 'device') return ''
  // Checked after the device case, which gives an empty notice whatever the other fields say.
  if (result.wasSentBefore) return 'This full bill has already been sent to that number.'
  return `Full bill queued through the branch phone.${result.paused ? ' Sending is paused in SMS Gateway settings.' : ''}`
}

/** "Message" of a stored bill: its button, the dialog that asks for a number, and what came of it. */
export function useBillMessageAction(bill: PrintableBill | undefined) {
  const { canSend, gatewayConnected, sendBill } = useBillMessaging(bill)
  const task = useTask()
  const [notice, setNotice] = useState('')
  /** Null while no number is asked for. */
  const [typed, setTyped] = useState<string | null>(null)

  const send = (phone: string) =>
    task.run(async () => {
      setNotice('')
      // The number is normalized here, so callers may pass the stored phone or raw typing.
      if (bill) setNotice(noticeOf(await sendBill(bill, normalizeSmsPhone(phone))))
    }, 'Could not open the message app.')

  async function press() {
    if (!bill || task.isBusy) return
    const phone = getBillPhone(bill)
    // Clears the fault of an earlier try, which the dialog would otherwise open with, since it
    // spreads the same task.
    task.setFault('')
    // `setTyped` gets the stored phone, so the dialog opens with that number filled in for
    // correction.
    if (!normalizeSmsPhone(phone) || !(await send(phone))) setTyped(phone)
  }

  const isNumber = normalizeSmsPhone(typed) !== ''
  return {
    notice,
    button: canSend && (
      <Button
        variant="quiet"
        size="lg"
        title={`Send the full bill ${gatewayConnected ? 'through the connected branch phone' : 'as a text message'}`}
        disabled={!bill}
        busy={task.isBusy}
        onClick={press}
      >
        Message
      </Button>
    ),
    dialog: typed !== null && (
      <FormDialog
        size="sm"
        title="Mobile number"
        about={
          gatewayConnected
            ? 'Send the complete bill through the connected branch phone. Long bills use multiple charged SMS parts.'
            : 'Enter the mobile number to open the complete bill in Messages.'
        }
        saveLabel="Send"
        busyLabel="…"
        cannotSave={!isNumber}
        form={{ ...task, isChanged: false, submit: () => send(typed) }}
        onClose={() => setTyped(null)}
      >
        <TextField
          autoFocus
          label="Mobile number"
          type="tel"
          autoComplete="off"
          placeholder={SAMPLE_MOBILE}
          help={`Enter a mobile number such as ${SAMPLE_MOBILE}.`}
          value={typed}
          onChange={setTyped}
        />
      </FormDialog>
    ),
  }
}
