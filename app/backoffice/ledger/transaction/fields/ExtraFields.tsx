/*
 * Shows the last section of the transaction form: the status, the attachments and the notes.
 * explainStatus decides whether a status can be chosen at all, and its text takes the place of the
 * choice. Attachments and notes fold away behind a button, and the entry remembers whether they
 * are open. During a cheque review the attachments are left out, because each payment carries the
 * photo it was read from.
 */
import { MAX_TRANSACTION_ATTACHMENTS, TRANSACTION_STATUSES } from '../../../../../common/ledger/vocabulary'
import { collectAttachmentUrls } from '../../../../data/ledger/attachments'
import { pictureAddress } from '../../../../foundation/pictures/pictureAddress'
import { PAPER_PHOTO } from '../../../../foundation/pictures/shrinkPicture'
import { Button } from '../../../../ui/controls/Button'
import { Chip } from '../../../../ui/controls/Chip'
import { ChipSelect } from '../../../../ui/controls/ChipSelect'
import { FormSection } from '../../../../ui/form/FormSection'
import { Message } from '../../../../ui/form/Message'
import { PhotoList } from '../../../../ui/pictures/PhotoList'
import { Thumbnails } from '../../../../ui/pictures/Thumbnails'
import { type Entry, isCustomerCheque, isDivided, isReviewing } from '../entry/entry'
import type { EntryForm } from '../useEntry'
import { optionsWithIcons } from './optionsWithIcons'
import { TransactionNotesField } from './TransactionNotesField'

interface ExtraFieldsProps {
  form: EntryForm
  /**
   * Handed to the photo list as its busy signal, so that the parent learns when images are being
   * added and when that has ended.
   */
  onAttaching: (isAttaching: boolean) => void
}

/** Says why there is no status to choose; nothing when there is. */
function explainStatus(entry: Entry): string | undefined {
  // The order of these tests matters. A customer's cheque in parts also passes the last one, which
  // would wrongly promise Completed for past dates.
  if (isReviewing(entry)) return 'Pending until each cheque clears. Each payment includes its source photo.'
  if (isDivided(entry) && isCustomerCheque(entry)) return 'Pending until each cheque clears.'
  if (isDivided(entry))
    return 'Status is set automatically for each payment (Pending for future dates, Completed for today or past).'
}

export function ExtraFields({ form, onAttaching }: ExtraFieldsProps) {
  const { entry, act } = form
  const { showsMore, photos, values } = entry
  const isReview = isReviewing(entry)
  // Serves twice: as the section's text and, when missing, as the sign that the status field is to
  // be shown.
  const about = explainStatus(entry)
  const [show, hide] = isReview
    ? ['+ Add notes', '− Hide notes']
    : ['+ Add attachments or notes', '− Hide attachments & notes']
  // Names what is folded away, so that it is not forgotten: two photos and a note give "2 img ·
  // note". Notes of blanks alone do not count, just as toTransactions leaves them out.
  const hidden = [
    !isReview && photos.length > 0 && `${photos.length} img`,
    values.notes.trim() && 'note',
  ].filter(Boolean)
  // Pictures that the edited transaction already has are shown apart from the entry's photos. They
  // are not part of the list that can be changed here.
  const stored = collectAttachmentUrls(form.around.edited ?? {}).map(url => pictureAddress('expense', url))

  // The fault about photos stands outside the folded part, so it can be seen while the attachments
  // are hidden. Folding changes showsMore alone; photos and notes stay in the entry and are still
  // saved.
  return (
    <FormSection title="Status & extra details" about={about}>
      {!about && (
        <ChipSelect
          label="Status *"
          className="col-span-full"
          options={optionsWithIcons(TRANSACTION_STATUSES)}
          {...form.field('status')}
        />
      )}
      <div className="col-span-full grid gap-3.5">
        {showsMore && !isReview && (
          <div className="grid gap-2">
            <PhotoList
              label="Attachments (optional)"
              addName="Add images"
              removeName="Remove image"
              kind="expense"
              most={MAX_TRANSACTION_ATTACHMENTS}
              mostMegabytes={20}
              shrink={PAPER_PHOTO}
              value={photos}
              onChange={photos => act({ do: 'set', to: { photos } })}
              onBusy={onAttaching}
            />
            <p className="text-xs text-muted">Up to 12 images (JPEG, PNG, WebP).</p>
            <Thumbnails addresses={stored} name="Saved attachment" />
          </div>
        )}
        <Message isFault>{form.faultAt('photos')}</Message>
        {showsMore && <TransactionNotesField {...form.field('notes')} />}
        <Button
          variant="quiet"
          className="justify-self-start"
          aria-expanded={showsMore}
          onClick={() => act({ do: 'set', to: { showsMore: !showsMore } })}
        >
          {showsMore ? hide : show}
          {!showsMore && hidden.length > 0 && <Chip>{hidden.join(' · ')}</Chip>}
        </Button>
      </div>
    </FormSection>
  )
}
