/*
 * Draws one address of the book as a list row: a large button with its texts, a stepper for the
 * copies while it is selected, and buttons to edit and delete. The row keeps no selection of its
 * own; copies and showsHistory come from the parent, and presses on the row go back through the
 * callbacks. Below it History can list the prints of that shop, read from the browser's storage,
 * the latest five in the row and the whole list in a dialog.
 */
import { useState } from 'react'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { IconButton } from '../../../ui/controls/IconButton'
import { edit, phone, trash } from '../../../ui/controls/icons'
import { Dialog } from '../../../ui/layers/Dialog'
import { Stepper } from '../screen/Stepper'
import { localGetPrintHistoryForShop, type PlacedAddress } from './localBook'

interface AddressRowProps {
  address: PlacedAddress
  /** Undefined while it is not selected. */
  copies: number | undefined
  /**
   * Independent of the selection: a row can show its history without being selected.
   */
  showsHistory: boolean
  onPress: () => void
  /**
   * The stepper's value is passed on as it is, null included; the parent brings it into range.
   */
  onCopies: (copies: number | null) => void
  onEdit: () => void
  onDelete: () => void
}

export function AddressRow({
  address,
  copies,
  showsHistory,
  onPress,
  onCopies,
  onEdit,
  onDelete,
}: AddressRowProps) {
  // Compared with undefined and not by truth, so a count of 0 would still be a selected row.
  const isSelected = copies !== undefined
  return (
    <li
      className={classes(
        'rounded-control border transition-colors',
        isSelected ? 'border-accent bg-accent-light' : 'border-line',
      )}
    >
      <div className="flex flex-wrap items-center justify-end gap-x-1 pr-2">
        <button
          type="button"
          aria-pressed={isSelected}
          className="grid min-w-0 flex-1 basis-52 cursor-pointer gap-0.5 p-3 text-left text-sm text-muted uppercase [overflow-wrap:anywhere]"
          onClick={onPress}
        >
          <b className="text-base text-ink">{address.shopName}</b>
          <span>
            {address.street}, {address.city}
          </span>
          <span className="flex items-center gap-1">
            <Icon of={phone} size={14} /> {address.phone || 'NO PHONE'}
          </span>
        </button>
        {isSelected && (
          <div className="flex items-center gap-2 py-1 text-xs">
            COPIES: <Stepper label="Copies" value={copies} onChange={onCopies} />
          </div>
        )}
        <IconButton name="Edit Address" icon={edit} onClick={onEdit} />
        <IconButton name="Delete Address" icon={trash} onClick={onDelete} />
      </div>
      {showsHistory && <History shopName={address.shopName} />}
    </li>
  )
}

/**
 * Mounted only while the row shows its history, so the dialog starts closed each time the history
 * is opened.
 */
function History({ shopName }: { shopName: string }) {
  const [showsAll, setShowsAll] = useState(false)
  // Read anew at each render, so prints logged since the last one appear. The shop name is the
  // only link between a print and an address: two addresses with the same name in different cities
  // show the same list. New prints are stored at the front, which is why the first five are the
  // latest.
  const prints = localGetPrintHistoryForShop(shopName)
  const close = () => setShowsAll(false)
  return (
    <div className="grid gap-1 border-t border-line px-3 py-2 text-sm">
      <div className="flex items-center justify-between">
        <h3 className="text-xs font-semibold">RECENT PRINT HISTORY</h3>
        <Button variant="ghost" size="sm" onClick={() => setShowsAll(true)}>
          ALL PRINTS
        </Button>
      </div>
      {prints.length === 0 && <p className="text-muted">No print history available.</p>}
      {prints.slice(0, 5).map((print, place) => (
        <p key={place.toString()}>
          <b>{print.printedAt || 'N/A'}</b> - {print.boxCount} boxes
        </p>
      ))}
      <Dialog
        open={showsAll}
        place="side"
        title={`PRINT HISTORY FOR: ${shopName}`}
        onClose={close}
        footer={
          <Button variant="quiet" onClick={close}>
            CLOSE
          </Button>
        }
      >
        {prints.length === 0 ? (
          'No print history available for this shop.'
        ) : (
          <table className="w-full text-left text-sm tabular-nums [&_td]:py-1">
            <thead className="text-xs text-muted">
              <tr>
                <th>DATE & TIME</th>
                <th>BOX COUNT</th>
                <th>PHONE</th>
              </tr>
            </thead>
            <tbody>
              {prints.map((print, place) => (
                <tr key={place.toString()}>
                  <td>{print.printedAt || 'N/A'}</td>
                  <td>{print.boxCount}</td>
                  <td>{print.phone || 'N/A'}</td>
                </tr>
              ))}
            </tbody>
          </table>
        )}
      </Dialog>
    </div>
  )
}
