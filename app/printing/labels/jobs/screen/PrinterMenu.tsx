/*
 * Shows the printer's state in a small dialog and offers what that state allows: the auto print
 * switch, the printer commands and the way to the settings page. The switch reads and writes the
 * auto print setting directly, while closing and opening the commands are left to the caller.
 */
import { Button } from '../../../../ui/controls/Button'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { Dialog } from '../../../../ui/layers/Dialog'
import { usePage } from '../../../../ui/page/usePage'
import { setAutoPrintEnabled, useAutoPrintEnabled } from '../automatic/autoPrint'
import type { LabelPrinterState } from './useLabelPrinter'

export const describeAutoPrint = (isOn: boolean) =>
  isOn
    ? 'Auto print is on for this computer. New stickers print here because this printer is connected.'
    : 'Turn on to print new stickers from this computer. Only this device has the printer.'

interface PrinterMenuProps {
  state: LabelPrinterState
  onClose: () => void
  onOpenCommands: () => void
}

/**
 * The switch depends on canAutoPrint and the commands on isReady, so either can be absent; the
 * settings button stays, whatever state the printer is in.
 */
export function PrinterMenu({ state, onClose, onOpenCommands }: PrinterMenuProps) {
  const { openPage } = usePage()
  const isAutomatic = useAutoPrintEnabled()
  return (
    <Dialog
      size="sm"
      title={`Barcode printer · ${state.word}`}
      closeName="Close printer menu"
      onClose={onClose}
    >
      <section aria-label="Barcode printer status and settings" className="grid gap-3">
        {state.canAutoPrint && (
          <ToggleRow
            as="switch"
            label="Auto print on this computer"
            help={describeAutoPrint(isAutomatic)}
            checked={isAutomatic}
            onChange={setAutoPrintEnabled}
          />
        )}
        {state.isReady && (
          <Button variant="quiet" size="lg" onClick={onOpenCommands}>
            Printer commands
          </Button>
        )}
        <Button
          variant="quiet"
          size="lg"
          onClick={() => {
            // openPage is given just a page name, and whether this menu is open is the caller's to
            // change, so both calls are needed.
            onClose()
            openPage('printerSettings')
          }}
        >
          Printer settings
        </Button>
      </section>
    </Dialog>
  )
}
