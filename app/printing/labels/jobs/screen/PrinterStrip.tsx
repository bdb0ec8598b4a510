/*
 * Shows the label printer as one wide button that opens its menu, and on mobile devices adds a
 * button to connect a USB printer that is not ready. Connecting asks for the device, has the
 * shared printer state looked up again, and then reports the outcome as a toast.
 */
import { Button } from '../../../../ui/controls/Button'
import { Dot } from '../../../../ui/controls/State'
import { useTask } from '../../../../ui/form/useTask'
import { askForDevice, isNothingChosen } from '../../../dispatch/transports/usbChooser'
import { webUsb } from '../../../dispatch/transports/webUsb'
import { messageOf, showLabelToast } from '../showLabelToast'
import type { LabelPrinterState } from './useLabelPrinter'

/**
 * Goes by the user agent text alone, so a tablet browser that presents itself as a desktop counts
 * as one.
 */
export const isMobile = () => /Android|webOS|iPhone|iPad|iPod|Mobile/i.test(navigator.userAgent)

/** Which printer the labels go to, and whether it can print now. */
export function PrinterStrip({ state, onOpen }: { state: LabelPrinterState; onOpen: () => void }) {
  const { printer, title, detail, isUsable, isReady } = state
  const connecting = useTask()

  async function connectUsbLabelPrinter() {
    try {
      // The chooser comes before any other wait, because browsers open it only in answer to a
      // user's press. A known USB printer's id is passed along.
      await askForDevice(printer?.transport === 'usb' ? printer.usbId : '')
      // Awaited so that the strip's state has been looked up again before success is announced.
      await state.refresh()
      showLabelToast('Printer connected', 'success', 2_000)
    } catch (error) {
      // Leaving the chooser without a device is a decision and not a failure, so it stays silent.
      if (!isNothingChosen(error)) showLabelToast(messageOf(error, 'Could not connect'), 'error')
    }
  }

  return (
    <>
      <button
        type="button"
        aria-haspopup="dialog"
        className="flex min-h-14 items-center gap-3 rounded-control border border-line px-3 py-2 text-left"
        onClick={onOpen}
      >
        <Dot tone={isUsable ? 'good' : 'warn'} />
        <span className="min-w-0 flex-1 [overflow-wrap:anywhere]">
          <span className="block text-sm font-semibold">{title}</span>
          <span className="block text-xs text-muted">{detail}</span>
        </span>
        <span className="text-sm font-semibold text-accent-ink">
          {printer ? (isUsable ? 'Options' : 'Fix') : 'Set'}
        </span>
      </button>
      {printer?.transport === 'usb' && !isReady && webUsb() && isMobile() && (
        <Button
          variant="quiet"
          busy={connecting.isBusy}
          onClick={() => connecting.run(connectUsbLabelPrinter)}
        >
          {connecting.isBusy ? 'Connecting USB…' : 'Connect USB printer'}
        </Button>
      )}
    </>
  )
}
