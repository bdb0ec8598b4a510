/*
 * Draws one ledger row as a button with its sum and status, and unfolds the row's actions beneath
 * it. Whether it is unfolded belongs to the parent, which passes isOpen and onToggle, while the
 * card itself remembers only whether the image viewer is showing. Texts come from describeRow, the
 * tone from statusTone and the possible actions from useRowActions. The images collected from the
 * raw record drive the icon, the view action and the viewer alike.
 */
import { useState } from 'react'
import { formatWholeRupees, toRupees } from '../../../../common/money'
import { collectAttachmentUrls } from '../../../data/ledger/attachments'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import { classes } from '../../../ui/classes'
import { State } from '../../../ui/controls/State'
import { TransactionAttachmentViewer } from '../TransactionAttachmentViewer'
import { TransactionAttachmentIcon, TransactionCardActions } from '../TransactionCardActions'
import { type AccountTransactionRow, statusTone } from './accountRows'
import { describeRow } from './rowTexts'
import { useRowActions } from './useRowActions'

/**
 * Keyed by what statusTone returns, so a new outcome there needs an entry here. A status it does
 * not recognise, such as BOUNCED, gets no tone.
 */
const TONES = { pending: 'warn', completed: 'good', cancelled: 'bad', default: undefined } as const
const SIGNS = { incoming: '+', outgoing: '-', neutral: '' }

interface AccountTransactionCardProps {
  row: AccountTransactionRow
  /** Its actions are in sight. */
  isOpen: boolean
  onToggle: () => void
  onEdit: (transaction: LedgerTransaction) => void
}

export function AccountTransactionCard({ row, isOpen, onToggle, onEdit }: AccountTransactionCardProps) {
  // Needed even while the card is folded, because the viewer below uses the same busy flag and
  // upload action.
  const actions = useRowActions(row, onEdit)
  // Separate from isOpen: the viewer is rendered outside the unfolded part, so folding the card
  // does not close it.
  const [isViewing, setViewing] = useState(false)
  const { payee, bank, details, when } = describeRow(row)
  const images = collectAttachmentUrls(row.raw)
  const tone = statusTone(row.status)
  // Cancelled is tested first, so a cancelled incoming sum is struck through and not marked as
  // good. Outgoing and neutral rows that are not cancelled yield false, meaning no extra class.
  const amountLook =
    tone === 'cancelled' ? 'text-muted line-through' : row.direction === 'incoming' && 'text-good'
  return (
    <div className="border-t border-line/55">
      <button type="button" className="ui-row border-t-0" aria-expanded={isOpen} onClick={onToggle}>
        <span className="min-w-0 flex-1 [overflow-wrap:anywhere]">
          <span className="flex flex-wrap items-center gap-x-2">
            <span className="ui-row__title">{row.label}</span>
            {payee && <span>{payee}</span>}
            {bank && <span className="text-sm text-muted">{bank}</span>}
            <TransactionAttachmentIcon count={images.length} />
          </span>
          <span className={classes('text-xs text-muted', isOpen ? 'block' : 'line-clamp-2')}>{details}</span>
          <span className="ui-row__note tabular-nums">{when}</span>
        </span>
        <span className="ui-row__end gap-1">
          <span className={classes('font-semibold', amountLook)}>
            {SIGNS[row.direction]}
            {formatWholeRupees(toRupees(row.cents))}
          </span>
          <State tone={TONES[tone]}>{row.status}</State>
        </span>
      </button>
      {isOpen && (
        <div className="px-4 pt-1 pb-3">
          <TransactionCardActions
            {...actions}
            onViewImages={images.length > 0 ? () => setViewing(true) : undefined}
          />
        </div>
      )}
      {isViewing && images.length > 0 && (
        <TransactionAttachmentViewer
          images={images}
          busy={actions.busy}
          onUploadMore={actions.onAddImage}
          onClose={() => setViewing(false)}
        />
      )}
    </div>
  )
}
