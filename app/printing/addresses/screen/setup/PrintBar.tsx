/*
 * Shows how much is selected and offers the print buttons, with one field that sets the copies of
 * all selected entries at once. Numbers come from the selection, and the busy state and print
 * calls from printing. While a job is being prepared both buttons are disabled, so a second one
 * cannot be started from here.
 */
import { useState } from 'react'
import { counted } from '../../../../../common/text/counted'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { ignoreHeldEnter } from '../../../../ui/controls/ignoreHeldEnter'
import { NumberField } from '../../../../ui/form/NumberField'
import type { Selection } from '../useSelection'
import type { Printing } from './usePrinting'

interface PrintProps {
  printing: Printing
  selection: Selection
}

/**
 * Fragile stickers do not depend on the selection, so that button stays usable with nothing
 * selected.
 */
export function PrintButtons({
  printing,
  selection: { selected, labelTotal },
  isMain,
}: PrintProps & { isMain?: boolean }) {
  // Read out for the secondary button, whose visible text is as short as "Print 12". The main one
  // does without it and always shows "Print".
  const name = labelTotal ? `Print ${labelTotal} labels` : 'Select an address to print'
  return (
    <>
      <Button
        variant="quiet"
        disabled={printing.isBusy}
        onKeyDown={ignoreHeldEnter}
        onClick={printing.printFragileStickers}
      >
        Fragile stickers
      </Button>
      <Button
        variant={isMain ? 'primary' : 'quiet'}
        aria-label={isMain ? undefined : name}
        disabled={labelTotal === 0 || printing.isBusy}
        onClick={() => printing.printEntries(selected)}
      >
        {isMain || !labelTotal ? 'Print' : `Print ${labelTotal}`}
      </Button>
    </>
  )
}

/** Once somebody is selected it stays in sight, over the list and beside the preview. */
export function PrintBar({ printing, selection }: PrintProps) {
  // The two counts differ: three entries with two copies each are 3 selected and 6 labels. The
  // field for all copies appears from two entries on.
  const { selected, labelTotal } = selection
  return (
    <div
      className={classes(
        'z-10 flex flex-wrap items-center gap-x-3 gap-y-2 rounded-card border border-line bg-surface px-4 py-2 wide:w-[calc((100%-var(--ui-space))*6/11)]',
        labelTotal > 0 && 'sticky bottom-[calc(var(--footer,0px)+12px)] shadow-lg',
      )}
    >
      <p role="status" className="mr-auto text-sm">
        {printing.isBusy ? (
          'Preparing print job...'
        ) : (
          <b>
            {selected.length} selected • {counted(labelTotal, 'label')}
          </b>
        )}{' '}
        <span className="text-muted">· {printing.sheet.layout.label}</span>
      </p>
      {selected.length > 1 && <CopiesForAll onChange={selection.setAllCopies} />}
      <div className="ml-auto flex gap-2">
        <PrintButtons isMain printing={printing} selection={selection} />
      </div>
    </div>
  )
}

function CopiesForAll({ onChange }: { onChange: (count: number) => void }) {
  // Holds what was typed here, not the copies of the entries. Those may differ from each other, so
  // there is no single number to show, and a change made in a row does not appear here.
  const [typed, setTyped] = useState<number | null>(null)
  return (
    <div className="flex items-center gap-2 text-sm">
      All ×
      <NumberField
        hideLabel
        kind="whole"
        className="w-18"
        label="Set copies for all"
        placeholder="1"
        value={typed}
        onChange={count => {
          setTyped(count)
          // Null from an emptied field and 0 stop here. After typing 3 and clearing the field, the
          // entries keep 3 copies.
          if (count) onChange(count)
        }}
      />
    </div>
  )
}
