/*
 * Shows how the scan of a customer's cheque photos is going, then the photos and the cheques read
 * from them. The scan belongs to the entry, and corrections, added cheques and removals go back to
 * it as review steps through the form's act. What is kept here is just which row is open. Photos
 * are known by their index in scan.photos throughout, and each row's photoIndex points into the
 * same list.
 */
import { useState } from 'react'
import { formatRupeesCompact, readCents, sumOf, toRupees } from '../../../../../common/money'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Spinner } from '../../../../ui/controls/Spinner'
import { FormSection } from '../../../../ui/form/FormSection'
import { Message } from '../../../../ui/form/Message'
import { isCustomerCheque, isScanning, type Scan } from '../entry/entry'
import { isPhotoFull } from '../entry/scan'
import type { EntryForm } from '../useEntry'
import { ChequeRow } from './ChequeRow'

interface ChequeReviewProps {
  form: EntryForm
  /**
   * Handed over beside the form because the entry's own scan may be missing, while this section
   * needs one.
   */
  scan: Scan
}

/** The photos of a customer's cheques, and what was read from them. */
export function ChequeReview({ form, scan }: ChequeReviewProps) {
  const { photos, rows, message, isIncomplete } = scan
  // Holds a row's id, not its position, so that removing an earlier cheque does not open a
  // different one. One row at a time can be opened this way, though rows with a fault inside show
  // themselves regardless.
  const [openId, setOpenId] = useState<number | null>(null)
  // Shown in place of the message, together with the spinner, for as long as the scan has no
  // message.
  const waiting = photos.length > 1 ? `Scanning ${photos.length} cheque photos…` : 'Scanning cheque photo…'
  // An empty message means still scanning; after that isIncomplete chooses between the warning and
  // the good colours. Rows appear once the scan has a list, even an empty one, so that a cheque
  // added by hand has a place to go. The total is added up in cents and turned into rupees at the
  // end, which keeps decimal fractions from drifting.
  return (
    <>
      <p
        role="status"
        aria-label={isIncomplete ? 'Cheque scan error' : 'Cheque scan result'}
        className={classes(
          'flex items-center gap-2 rounded-control px-3 py-2.5 text-sm',
          !message ? 'bg-raised' : isIncomplete ? 'bg-warn-soft text-warn' : 'bg-good-soft text-good',
        )}
      >
        {!message && <Spinner size={16} />}
        {message || waiting}
      </p>
      <div className="grid gap-2">
        {photos.map((_, index) => (
          <ScannedPhoto key={index} {...{ form, scan, index }} />
        ))}
      </div>
      {rows && (
        <FormSection
          title="Review cheques"
          about="Check the dates and amounts, then open a row’s bank and cheque number to review or edit it."
        >
          <div className="col-span-full grid grid-cols-1 gap-3">
            {rows.map((row, index) => (
              <ChequeRow
                key={row.id}
                {...{ form, row }}
                position={index + 1}
                namesPhoto={photos.length > 1}
                isOpen={row.id === openId}
                onOpen={setOpenId}
              />
            ))}
            <Message isFault>{form.faultAt('cheques')}</Message>
            {rows.length > 0 && (
              <p className="text-right font-semibold tabular-nums">
                Total pending {formatRupeesCompact(toRupees(sumOf(rows, row => readCents(row.amount))))}
              </p>
            )}
          </div>
        </FormSection>
      )}
    </>
  )
}

/**
 * Gives null for a hidden photo instead of having the caller filter the list, since a filtered
 * list would shift the indexes that the warnings, the names and the addCheque step rely on.
 */
function ScannedPhoto({ form, scan, index }: ChequeReviewProps & { index: number }) {
  const { entry, act } = form
  const photo = scan.photos[index] ?? ''
  const isOneOfSeveral = scan.photos.length > 1
  const name = `Scanned cheque photo ${index + 1}`
  // It is not prepared yet, or was taken from the attachments.
  if (photo ? !entry.photos.includes(photo) : isScanning(entry)) return null
  // Once scanning is over, a place without a picture still gets this box, with its warning when
  // there are several photos. A cheque can then be added for it by hand, as long as isPhotoFull
  // allows one more.
  return (
    <div className="grid gap-1.5 rounded-control border border-line px-3 py-2">
      {photo && (
        <details>
          <summary className="cursor-pointer py-1 text-sm font-medium">
            {isOneOfSeveral ? `View photo ${index + 1}` : 'View cheque photo'}
          </summary>
          <img src={photo} alt={name} className="mx-auto max-h-80 rounded-small" />
        </details>
      )}
      {isOneOfSeveral && scan.warnings[index] && <p className="text-xs text-warn">{scan.warnings[index]}</p>}
      {!isScanning(entry) && isCustomerCheque(entry) && (
        <Button
          variant="quiet"
          size="sm"
          className="justify-self-start"
          disabled={isPhotoFull(scan, index)}
          onClick={() => act({ do: 'review', step: { do: 'addCheque', photoIndex: index } })}
        >
          {isOneOfSeveral ? `Add cheque from photo ${index + 1}` : 'Add another cheque from this photo'}
        </Button>
      )}
    </div>
  )
}
