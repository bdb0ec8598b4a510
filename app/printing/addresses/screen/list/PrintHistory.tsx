/*
 * Lists earlier prints for one recipient and lets the next delivery go on from the box after the
 * last one printed. Locally kept prints are shown at once, then the answer of
 * getPrintAddressHistory is merged into them. A selected entry gets its three first prints as
 * shortcuts, and the open history lists them all. Both report the chosen box through onStart, and
 * the new number comes back in selected.startBox.
 */
import { useEffect, useState } from 'react'
import { counted } from '../../../../../common/text/counted'
import { formatApiDateTime } from '../../../../../common/time/dateDisplay'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { IconButton } from '../../../../ui/controls/IconButton'
import { close } from '../../../../ui/controls/icons'
import { getPrintAddressHistory, readLocalPrintHistory } from '../../book/addressBook'
import type { DeviceBook } from '../../book/deviceBook'
import { keyOfPrint, mergeHistories, type PrintHistoryEntry } from '../../book/printAddress'
import type { AddressListEntry } from '../entries'
import type { SelectedEntry } from '../useSelection'

interface PrintHistoryProps {
  book: DeviceBook
  entry: AddressListEntry
  /**
   * Undefined hides the recent prints, while the full history can still be open.
   */
  selected: SelectedEntry | undefined
  /** All prints are shown, not only the latest. */
  isOpen: boolean
  onClose: () => void
  /**
   * Takes the first box of the next delivery, not the last one printed.
   */
  onStart: (box: number) => void
}

const boxes = (count: number) => counted(count, 'box', 'boxes')

/**
 * A print without a time reads "Recent". When the formatter answers "N/A", the raw text is shown,
 * so the information is not lost.
 */
function formatHistoryDate({ printedAt }: PrintHistoryEntry): string {
  if (!printedAt) return 'Recent'
  const shown = formatApiDateTime(printedAt)
  return shown === 'N/A' ? printedAt : shown
}

/** What went to one recipient before, and with which box the next delivery goes on. */
export function PrintHistory({
  book,
  entry: { id, shopName },
  selected,
  isOpen,
  onClose,
  onStart,
}: PrintHistoryProps) {
  // Read in the initializer, so it runs once per mount and the first render already has the local
  // prints.
  const [history, setHistory] = useState(() => readLocalPrintHistory(book, shopName, id))
  // Turns false with the first answer and is not set back, so asking again on opening happens
  // without the waiting text.
  const [isAsking, setAsking] = useState(true)
  // Opening the whole history asks again.
  useEffect(() => {
    // Belongs to one run of the effect. The cleanup clears it, so a late answer for an earlier
    // recipient, or after unmounting, is ignored.
    let isWanted = true
    void getPrintAddressHistory(book, shopName, id).then(found => {
      if (!isWanted) return
      // Merged, not replaced, so local prints that the answer lacks stay in the list. The updater
      // form works on the newest state, not the one from when the request began.
      setHistory(before => mergeHistories([...before, ...found]))
      setAsking(false)
    })
    return () => {
      isWanted = false
    }
  }, [book, shopName, id, isOpen])
  // Gives false once there is history, which React draws as nothing. Until the first answer it
  // says that prints are being looked for, so the list is not called empty too early.
  const none = (text: string) =>
    history.length === 0 && <p className="text-muted">{isAsking ? 'Looking for earlier prints…' : text}</p>

  // The resumed range includes both ends, hence the minus one: starting at box 6 with 4 copies
  // gives boxes 6 to 9. In the full list a range is written just when endBox is not below
  // startBox. The shortcuts take the front of the list, so its order decides which prints they
  // offer.
  return (
    <>
      {selected && (
        <div className="grid gap-2">
          <h3 className="font-semibold">Recent Prints (Click to continue numbering):</h3>
          {none('No previous print history • Starts at Box 1')}
          <div className="flex flex-wrap gap-2 empty:hidden">
            {history.slice(0, 3).map(print => (
              <RecentPrint
                key={keyOfPrint(print)}
                print={print}
                startBox={selected.startBox}
                onStart={onStart}
              />
            ))}
          </div>
          {selected.startBox > 1 && (
            <p className="flex flex-wrap items-center gap-x-2">
              <span>
                Resuming:{' '}
                <b>
                  Boxes {selected.startBox} to {selected.startBox + selected.copies - 1}
                </b>{' '}
                ({boxes(selected.copies)} in this delivery)
              </span>
              <Button variant="ghost" size="sm" title="Reset to start from Box 1" onClick={() => onStart(1)}>
                ✕ Reset to 1
              </Button>
            </p>
          )}
        </div>
      )}
      {isOpen && (
        <div className="grid gap-1 rounded-control border border-line p-3">
          <div className="flex items-center justify-between">
            <h3 className="font-semibold">All Print History</h3>
            <IconButton name="Close history" icon={close} size="sm" onClick={onClose} />
          </div>
          <p className="text-muted">Click "Continue" to resume sequential box numbering</p>
          {none('No print history recorded yet for this recipient.')}
          <ul className="grid max-h-64 gap-1 overflow-y-auto">
            {history.map(print => (
              <li key={keyOfPrint(print)} className="flex flex-wrap items-center justify-between gap-x-2">
                <span>
                  {formatHistoryDate(print)} — {boxes(print.boxCount)}
                  {print.endBox >= print.startBox && ` (Boxes ${print.startBox}–${print.endBox})`}
                </span>
                <Button
                  variant="quiet"
                  size="sm"
                  title={`Resume printing from Box ${print.endBox + 1}`}
                  onClick={() => onStart(print.endBox + 1)}
                >
                  Continue from Box {print.endBox + 1}
                </Button>
              </li>
            ))}
          </ul>
        </div>
      )}
    </>
  )
}

/**
 * Works as a switch: the first click continues after this print, and a click while it is being
 * continued goes back to box 1.
 */
function RecentPrint({
  print,
  startBox,
  onStart,
}: {
  print: PrintHistoryEntry
  startBox: number
  onStart: (box: number) => void
}) {
  // A print of boxes 1 to 5 has endBox 5, so the next delivery starts at 6.
  const next = print.endBox + 1
  // Worked out from the current start box, not stored. It therefore also holds when that box was
  // chosen in the full history, and for two prints that end on the same box.
  const isResumed = next === startBox
  return (
    <button
      type="button"
      title={isResumed ? 'Click to reset to Box 1' : `Click to continue from Box ${next}`}
      className={classes(
        'grid cursor-pointer rounded-control border bg-surface px-3 py-2 text-left',
        isResumed ? 'border-accent' : 'border-line',
      )}
      onClick={() => onStart(isResumed ? 1 : next)}
    >
      <b>{isResumed ? `✓ Resuming · From Box ${next}` : `Continue · Start at Box ${next}`}</b>
      <span className="text-xs text-muted">
        {boxes(print.boxCount)}
        {print.endBox > 0 && ` (${print.startBox}–${print.endBox})`} · {formatHistoryDate(print)}
      </span>
    </button>
  )
}
