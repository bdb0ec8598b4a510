/*
 * Draws one entry of a supplier's account, be it a bill or a payment. An item carries one of the
 * two, and whether `bill` is there decides on the icon, title, note and source of the photos.
 * Amount and date were already brought to one form in the item. The photos lie over the row's
 * start and open in a viewer whose state belongs to the row.
 */
import { type ComponentProps, useState } from 'react'
import { formatPaymentMethodLabel } from '../../../../common/ledger/vocabulary'
import { formatRupeesCompact } from '../../../../common/money'
import { formatApiDateDotTime } from '../../../../common/time/dateDisplay'
import type { LedgerAccount } from '../../../data/ledger/accounts'
import { parseAttachmentList, toAttachmentUrl } from '../../../data/ledger/attachments'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import { isLinked } from '../../../data/records/links'
import { isPaid, isPending } from '../../../data/suppliers/supplierAccount'
import { pictureAddress } from '../../../foundation/pictures/pictureAddress'
import { Icon } from '../../../ui/controls/Icon'
import { cash, receipt } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { ListRow } from '../../../ui/lists/List'
import { ImageViewerModal } from '../../../ui/pictures/ImageViewerModal'
import { Thumbnail } from '../../../ui/pictures/Thumbnails'
import { billPhotoList, billTitle } from '../../bills/billTexts'
import type { AccountItem } from './accountItems'

type Accounts = readonly Partial<LedgerAccount>[]

/**
 * Handlers and actions are typed after `ListRow` and handed on to it untouched, so the parent
 * decides what a press does.
 */
interface AccountRowProps extends Pick<ComponentProps<typeof ListRow>, 'onClick' | 'actions'> {
  item: AccountItem
  accounts: Accounts
}

/** A bill or a payment. Its photo is a button of its own, and so lies over the row instead of in it. */
export function AccountRow({
  item: { bill, payment, date, amount },
  accounts,
  ...pressing
}: AccountRowProps) {
  // The two keep their photos in different fields and under different kinds of address. Entries
  // that give no address are filtered out further down, so they neither open a blank picture nor
  // raise the count.
  const photos = bill
    ? billPhotoList(bill).map(photo => pictureAddress('product', photo))
    : parseAttachmentList(payment.pictures).map(entry => pictureAddress('expense', toAttachmentUrl(entry)))
  // A payment seldom explains itself in one field, so its note is put together from several.
  // Without any text the note is left out.
  const note = bill ? bill.description : describePayment(payment, accounts)
  return (
    <div className="relative first:*:border-t-transparent">
      <ListRow
        {...pressing}
        start={
          <span className="grid size-10 place-items-center rounded-control bg-raised">
            <Icon of={bill ? receipt : cash} />
          </span>
        }
        title={bill ? billTitle(bill) : <PaymentTitle payment={payment} />}
        note={note && <span className="line-clamp-2">{note}</span>}
        end={formatRupeesCompact(amount)}
        endNote={formatApiDateDotTime(date) || '—'}
      />
      <RowPhotos images={photos.filter(Boolean)} of={bill ? 'bill' : 'payment'} />
    </div>
  )
}

/**
 * Without a type the title falls back to "Transaction", and without a status there is no badge. A
 * status that is neither paid nor pending, such as a cancelled one, is still shown, but without a
 * tone.
 */
function PaymentTitle({ payment }: { payment: LedgerTransaction }) {
  const tone = isPaid(payment) ? 'good' : isPending(payment) ? 'warn' : undefined
  return (
    <span className="flex flex-wrap items-center gap-x-2">
      {payment.type || 'Transaction'}
      {payment.status && <State tone={tone}>{payment.status}</State>}
    </span>
  )
}

/**
 * Joins method, accounts and notes, and skips whatever is missing, so no separator is left over.
 * With a method "Cash", accounts "Till" and "Bank" and the note "June", it reads "Cash · Till →
 * Bank · June".
 */
function describePayment(payment: LedgerTransaction, accounts: Accounts): string {
  // The order of the two fields gives the arrow its direction. An account that isn't among
  // `accounts` gives undefined, which is filtered out later.
  const names = (['from_account_id', 'to_account_id'] as const).map(
    field => accounts.find(account => isLinked(payment, field, account))?.account_name,
  )
  const method = payment.payment_method && formatPaymentMethodLabel(payment.payment_method)
  // The set makes one name of two equal ones, so a payment with "Till" on both sides reads "Till"
  // and not "Till → Till".
  return [method, [...new Set(names)].filter(Boolean).join(' → '), payment.notes].filter(Boolean).join(' · ')
}

/**
 * Shows the first photo as a thumbnail and the number of the rest on it: three photos give "+2".
 * Pressing it opens the viewer at the first photo with all of them to leaf through.
 */
function RowPhotos({ images, of }: { images: string[]; of: 'bill' | 'payment' }) {
  // Null means closed. The hook stands before the early return, because the number of photos can
  // change between renders and the hooks must not.
  const [viewer, setViewer] = useState<{ images: string[]; currentIndex: number } | null>(null)
  const [first, ...others] = images
  if (!first) return null
  // Serves as tooltip and as the name of the thumbnail, since the button has no text that says
  // what it does.
  const name = of === 'bill' ? 'View bill image' : 'View payment image'
  return (
    <>
      <button
        type="button"
        title={name}
        className="absolute top-1/2 left-4 grid size-10 -translate-y-1/2 place-items-center overflow-hidden rounded-control bg-raised"
        onClick={() => setViewer({ images, currentIndex: 0 })}
      >
        <Thumbnail address={first} name={name} className="size-10" />
        {others.length > 0 && (
          <span className="absolute right-0 bottom-0 rounded-tl-small bg-ink px-1 text-xs text-bg">
            +{others.length}
          </span>
        )}
      </button>
      {viewer && (
        <ImageViewerModal
          label={`Photos of the ${of}`}
          name="Photo"
          imageModal={viewer}
          setImageModal={setViewer}
        />
      )}
    </>
  )
}
