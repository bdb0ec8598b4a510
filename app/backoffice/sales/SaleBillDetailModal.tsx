/*
 * Shows a stored bill in a dialog that has two modes: looking at the bill, and choosing lines to
 * refund or exchange. The bill is read through useBillDetail, and the chosen lines are derived
 * from it and the selection on each render; whether that result is null decides the footer, the
 * body and what closing does. At the till a confirmed choice is processed right here, while
 * elsewhere it is handed on to the till. Printing and returning are separate tasks, each with its
 * own busy state and fault.
 */
import { type ReactNode, useState } from 'react'
import { Refusal } from '../../../common/refusal'
import { type BillKind, getBillKind } from '../../../common/sale/billKind'
import { billHasPaymentMethod } from '../../../common/sale/paymentParts'
import type { StoredSale } from '../../../common/sale/records'
import { type ReturnSelection, refundAmountCents } from '../../../common/sale/returnValue'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { usePermissions } from '../../auth/permissions'
import { shareBillOnWhatsApp } from '../../channels/messages/billMessaging'
import { useBillMessageAction } from '../../channels/messages/useBillMessageAction'
import { printBillReceipt } from '../../printing/dispatch/printBillReceipt'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { CopyBillNumber } from '../../ui/controls/CopyBillNumber'
import { State } from '../../ui/controls/State'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { useUnsavedWork } from '../../ui/layers/unsavedWork'
import { BillPdfDialog } from './BillPdfDialog'
import { BillView } from './detail/BillView'
import { isRefunded } from './detail/billTotals'
import { useBillDetail } from './detail/useBillDetail'
import { ReturnLines, SelectionTotals } from './returns/ReturnLines'
import {
  exchangeSelectedLines,
  goOnAtTill,
  type ReturnsAtTill,
  refundSelectedLines,
} from './returns/returnGoods'
import { chosenOf } from './returns/selection'

interface SaleBillDetailProps {
  /** Shown at once, with whatever lines it has, until the stored one is read. */
  bill?: StoredSale | null
  /** An id or a number, in place of `bill`. */
  saleId?: string | number | null
  /**
   * Left out, it counts as true; false takes away both refund and exchange, whatever rights the
   * user has.
   */
  showRefundExchange?: boolean
  /** Opens with the choice of lines that come back. */
  startInSelectMode?: boolean
  /** The same, with these lines chosen. */
  selection?: ReturnSelection
  /** Elsewhere goods are only chosen, and the bill then opens at the till. */
  atTill?: ReturnsAtTill
  /** The caller's own buttons, after "Close". */
  extraActions?: ReactNode
  /** Also called after a refund or an exchange. */
  onClose: () => void
}

/**
 * The entries have the same shape, so footer and handler can work with either by its key. `run`
 * does the work at the till, `unapproved` goes along when the till has yet to be opened, and
 * `failure` is the text given to the task.
 */
const RETURNS = {
  refund: {
    label: 'Refund',
    run: refundSelectedLines,
    unapproved: 'Refund requires approval',
    failure: 'Failed to process refund',
  },
  exchange: {
    label: 'Exchange',
    run: exchangeSelectedLines,
    unapproved: 'Exchange requires approval',
    failure: 'Failed to generate exchange token',
  },
}

type Way = keyof typeof RETURNS

/** A bill that was partly refunded is still "Completed": the stripe tells it from an untouched one. */
const ACCENTS: Partial<Record<BillKind, string>> = {
  refund: 'border-l-4 border-bad pl-2',
  exchange: 'border-l-4 border-info pl-2',
  edited: 'border-l-4 border-warn pl-2',
}

/** A stored bill in full: to look at, to print and share, and to take goods back from. */
export function SaleBillDetailModal(props: SaleBillDetailProps) {
  // The key is the first of saleId, local_id, id and sale_number that is there. When it changes,
  // React mounts OpenBill afresh, which drops the selection, the faults and an open PDF dialog
  // together.
  const { bill, saleId } = props
  // Nothing that was chosen on one bill may stay for the next.
  return <OpenBill key={String(saleId ?? bill?.local_id ?? bill?.id ?? bill?.sale_number)} {...props} />
}

function OpenBill(props: SaleBillDetailProps) {
  // The props selection and startInSelectMode set the state at mounting only; a later change of
  // them under the same key has no effect.
  const { showRefundExchange = true, startInSelectMode, extraActions, atTill, onClose } = props
  // `known` may be no more than the bill the caller passed in. `detail`, derived from it below, is
  // held back while loading goes on without lines, and whatever needs the lines must use that one.
  const { detail: known, isLoading } = useBillDetail(props.bill, props.saleId)
  // Lists hand over a bill without its lines: until those are read, it would seem to have none.
  const detail = isLoading && !known?.lines.length ? null : known
  const { hasPermission } = usePermissions()
  // Null means looking at the bill; an empty object means choosing with nothing picked yet. The
  // two must stay apart, as {} is what the Refund and Exchange buttons set.
  const [selection, setSelection] = useState(props.selection ?? (startInSelectMode ? {} : null))
  const [running, setRunning] = useState<Way>()
  const [isSharing, setSharing] = useState(false)
  const printing = useTask()
  const returning = useTask()

  // Taken from `known`, so that the heading, Print and Share work before the lines have been read.
  const bill = known?.bill
  const message = useBillMessageAction(bill)
  // A bill refunded in full has nothing left to take back, so it offers neither way.
  const isOpenToReturns = showRefundExchange && bill && !isRefunded(bill)
  // With atTill both ways are offered without a check here; elsewhere each needs its own right.
  // Someone with the exchange right alone gets ['exchange'], and that button then becomes the
  // primary one in select mode.
  const ways = (['refund', 'exchange'] as const).filter(
    way => isOpenToReturns && (atTill || hasPermission('pos', way)),
  )
  // Anything but null is select mode, and an empty array counts as such. A selection passed in for
  // a refunded bill, or for a user with no way open, gives null, so the plain bill is shown in
  // place of a choice that leads nowhere.
  const choices = detail && selection && ways.length > 0 ? chosenOf(detail.lines, selection) : null

  // Merely entering select mode is not unsaved work; at least one chosen line is.
  useUnsavedWork(Boolean(choices?.length))

  // Every change of the choice goes through here, since a fault about the previous choice would
  // mislead beside the new one.
  function select(next: ReturnSelection | null) {
    setSelection(next)
    returning.setFault('')
    printing.setFault('')
  }

  const takeBack = (way: Way) =>
    returning.run(async () => {
      // Both buttons share one task, so this tells which of them gets the busy mark.
      setRunning(way)
      if (!detail || !choices || !selection) return
      // At the till the chosen lines go straight to the way's own function. Elsewhere the raw
      // selection is passed on instead, in the form this dialog accepts as its `selection` prop.
      const { run, unapproved } = RETURNS[way]
      const isDone = atTill
        ? await run(detail, choices, atTill)
        : await goOnAtTill(unapproved, detail.bill, selection)
      // A falsy result keeps the dialog open with the choice intact, so it can be confirmed again.
      if (isDone) onClose()
    }, RETURNS[way].failure)

  const print = () =>
    printing.run(async () => {
      const result = bill && (await printBillReceipt(bill, { isAsked: true }))
      // A print that did not work is reported in the result, so it has to be thrown for the task
      // to treat it as a fault. No bill gives no result and ends here too.
      if (!result?.success) throw new Refusal(result?.message)
    }, 'Failed to print bill.')

  const fault = returning.fault || printing.fault
  // A fault takes the place of the message notice, and a return's fault comes before a printing
  // one. Confirming waits for isLoading even when lines are visible, because those may still be
  // replaced by the stored ones. The refund sum is null when refunding is not offered.
  const footer = (
    <>
      {(fault || message.notice) && (
        <div className="w-full">
          <Message isFault={!!fault}>{fault || message.notice}</Message>
        </div>
      )}
      {detail && choices ? (
        <>
          <SelectionTotals
            choices={choices}
            refundCents={ways.includes('refund') ? refundAmountCents(detail, choices) : null}
            mayExchange={ways.includes('exchange')}
          />
          <Button
            variant="ghost"
            size="lg"
            className="mr-auto"
            disabled={returning.isBusy}
            onClick={() => select(null)}
          >
            Cancel
          </Button>
          {ways.map(way => (
            <Button
              key={way}
              variant={way === ways[0] ? 'primary' : 'quiet'}
              size="lg"
              disabled={returning.isBusy || isLoading || choices.length === 0}
              busy={returning.isBusy && running === way}
              onClick={() => takeBack(way)}
            >
              {RETURNS[way].label}
            </Button>
          ))}
        </>
      ) : (
        <>
          <Button
            key="close"
            variant="ghost"
            size="lg"
            className="mr-auto max-sm:hidden"
            autoFocus
            onClick={onClose}
          >
            Close
          </Button>
          {extraActions}
          <Button variant="quiet" size="lg" disabled={!bill} busy={printing.isBusy} onClick={print}>
            Print
          </Button>
          <Button
            variant="quiet"
            size="lg"
            title="Share bill as PDF"
            disabled={!bill}
            onClick={() => setSharing(true)}
          >
            Share
          </Button>
          <Button
            variant="quiet"
            size="lg"
            title="Send the full bill details on WhatsApp"
            disabled={!bill}
            onClick={() => bill && shareBillOnWhatsApp(bill)}
          >
            WhatsApp
          </Button>
          {message.button}
          {/* Where the row is full, they go to the next one together. */}
          <div className="flex gap-2 empty:hidden max-sm:contents">
            {ways.map(way => (
              <Button
                key={way}
                variant="quiet"
                size="lg"
                title={`Select items to ${way}`}
                onClick={() => select({})}
              >
                {RETURNS[way].label}
              </Button>
            ))}
          </div>
        </>
      )}
    </>
  )

  // Closing in select mode goes back to the bill first, and only the next close leaves, even if
  // the dialog was opened for choosing. The message and PDF dialogs stand beside this one, not
  // inside it.
  return (
    <>
      <Dialog
        title={
          <>
            Bill <CopyBillNumber number={bill?.sale_number} />
          </>
        }
        size="lg"
        busy={returning.isBusy}
        footer={footer}
        onClose={() => (choices ? select(null) : onClose())}
      >
        <div
          className={classes(
            '-mt-2 flex flex-wrap items-center gap-2 text-sm text-muted',
            bill && ACCENTS[getBillKind(bill)],
          )}
        >
          <span>{bill?.created_at ? formatApiDateTime(bill.created_at) : isLoading ? 'Loading…' : '—'}</span>
          {bill && <Badges bill={bill} />}
          {choices && <span className="ml-auto">Tap items to select · {choices.length} selected</span>}
        </div>
        {!detail && (
          <p className="text-muted">{isLoading ? 'Loading bill details…' : 'Could not load this sale.'}</p>
        )}
        {detail && !choices && <BillView {...detail} />}
        {detail && choices && selection && (
          <ReturnLines
            lines={detail.lines}
            selection={selection}
            verb={ways.length > 1 ? 'use' : String(ways[0])}
            onChange={select}
          />
        )}
      </Dialog>
      {message.dialog}
      {isSharing && bill && <BillPdfDialog bill={bill} onClose={() => setSharing(false)} />}
    </>
  )
}

/**
 * Refunded and Completed exclude each other, while Edited and Exchange can join either. The
 * customer's name appears only where credit is among the payment methods, as that is when somebody
 * owes the money.
 */
function Badges({ bill }: { bill: StoredSale }) {
  return (
    <>
      {isRefunded(bill) ? <State tone="bad">Refunded</State> : <State tone="good">Completed</State>}
      {!!bill.is_edited_sale && <State tone="warn">Edited</State>}
      {!!bill.is_exchange && <State tone="info">Exchange</State>}
      {!!bill.customer_name && billHasPaymentMethod(bill, 'credit') && (
        <span className="min-w-0 truncate font-medium">{String(bill.customer_name)}</span>
      )}
    </>
  )
}
