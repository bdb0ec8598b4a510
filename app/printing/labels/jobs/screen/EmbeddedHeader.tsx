/*
 * Draws the top of the embedded card: title, summary, a switch for automatic printing and three
 * icon buttons. It keeps no state of its own. The switch reads and writes the shared setting from
 * autoPrint, and the buttons call back to the parent, which opens the matching layer or page.
 */
import { IconButton } from '../../../../ui/controls/IconButton'
import { clock, done, edit, warning } from '../../../../ui/controls/icons'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { setAutoPrintEnabled, useAutoPrintEnabled } from '../automatic/autoPrint'
import { describeAutoPrint } from './PrinterMenu'
import type { LabelPrinterState } from './useLabelPrinter'

interface EmbeddedHeaderProps {
  /**
   * Cut to one line where the card is narrow, so the most useful part should come first.
   */
  subtitle: string
  printer: LabelPrinterState
  onHistory: () => void
  onDesigner: () => void
  onPrinter: () => void
}

/** Beside the product form the page's own header belongs to the form. */
export function EmbeddedHeader({ subtitle, printer, onHistory, onDesigner, onPrinter }: EmbeddedHeaderProps) {
  // Read even when the switch is hidden, because a hook has to run on every render. Hiding the
  // switch leaves the setting itself unchanged.
  const isAutomatic = useAutoPrintEnabled()
  return (
    <div className="flex items-center gap-1">
      <div className="min-w-0 flex-1">
        <h2 className="font-semibold">Print V3</h2>
        <p className="truncate text-xs text-muted">{subtitle}</p>
      </div>
      {printer.canAutoPrint && (
        <div title={describeAutoPrint(isAutomatic)} className="mr-2">
          <ToggleRow
            as="switch"
            label={
              <>
                Auto<span className="sr-only"> print when products are added</span>
              </>
            }
            checked={isAutomatic}
            onChange={setAutoPrintEnabled}
          />
        </div>
      )}
      <IconButton name="Batch History" icon={clock} onClick={onHistory} />
      <IconButton name="V2 Designer" icon={edit} onClick={onDesigner} />
      <IconButton name={printer.detail} icon={printer.isUsable ? done : warning} onClick={onPrinter} />
    </div>
  )
}
