/*
 * Warns that a template's page size has changed and offers to calibrate the label printer for the
 * new roll. While it is mounted it occupies the queue of oneRunAtATime, and unmounting frees it. A
 * press on Calibrate goes through run to sendLabel; success swaps the footer to a single Done
 * button, while a failure leaves Calibrate there for another try.
 */
import { useEffect, useState } from 'react'
import { getPrintProtocol } from '../../../../common/labels/printProtocols'
import { Refusal } from '../../../../common/refusal'
import { Button } from '../../../ui/controls/Button'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { Dialog } from '../../../ui/layers/Dialog'
import { sendLabel } from '../../dispatch/sendLabel'
import { oneRunAtATime } from '../jobs/oneRunAtATime'
import type { PageSizeChange } from './pageSizeChange'
import { CALIBRATE } from './printerCommands'

interface WarningProps {
  change: PageSizeChange
  connected: boolean
  printerName: string | undefined
  onClose: () => void
}

export function CalibrationWarningDialog({ change, connected, printerName, onClose }: WarningProps) {
  const { from, to, template } = change
  // CALIBRATE is sent as ZPL, so for a template in another protocol the button stays disabled and
  // the text points to the printer's own controls.
  const { isZpl } = getPrintProtocol(template)
  const { isBusy, fault, run } = useTask()
  // Set only after a successful send, and never reset: calibrating again needs a fresh mount of
  // the dialog.
  const [isSent, setSent] = useState(false)

  // Nothing prints by itself while the roll is being changed.
  useEffect(() => {
    const closed = new AbortController()
    // This promise settles only through the abort below, so the run that waits for it lasts
    // exactly as long as the dialog is mounted.
    const untilClosed = new Promise(resolve => closed.signal.addEventListener('abort', resolve))
    void oneRunAtATime(() => untilClosed)
    // Without this abort the waiting run would never end. Each mount has its own controller, so a
    // remount cannot end the wait of another.
    return () => closed.abort()
  }, [])

  async function calibrate() {
    const { success, message } = await sendLabel({ zpl: CALIBRATE, printerCommand: true })
    // sendLabel reports failure in its result. Throwing turns that into a failed task and skips
    // setSent, so the dialog does not claim that a command went out.
    if (!success) throw new Refusal(message)
    setSent(true)
  }

  const footer = (
    <>
      <Button variant={isSent ? 'primary' : 'quiet'} disabled={isBusy} onClick={onClose}>
        {isSent ? 'Done' : 'Close'}
      </Button>
      {!isSent && (
        <Button
          busy={isBusy}
          disabled={!connected || !isZpl}
          onClick={() => run(calibrate, 'Could not send calibration. Try again.')}
        >
          {isBusy ? 'Sending calibration…' : 'Calibrate'}
        </Button>
      )}
    </>
  )
  return (
    <Dialog
      title="Page size changed — calibrate printer"
      closeName="Close calibration warning"
      busy={isBusy}
      footer={footer}
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-3 text-sm [overflow-wrap:anywhere]">
        <p className="text-base">
          <strong className="block">{template.template_name}</strong>
          {`${from.width} × ${from.height} mm → ${to.width} × ${to.height} mm`}
        </p>
        <p className="rounded-control bg-warn-soft px-3 py-2.5">
          Load labels matching the new page size and calibrate before printing. Otherwise labels may skip or
          print out of position. Calibration will feed labels through the printer.
        </p>
        <p>Printer: {printerName || 'Not selected'}</p>
        {!connected && <p>Connect your barcode printer, then use Calibrate in Printer commands.</p>}
        {!isZpl && <p>This template uses ESC/POS. Use your printer’s media calibration controls.</p>}
        <Message isFault>{fault}</Message>
        <Message>
          {isSent &&
            'Calibration command sent. Wait for the printer to stop feeding and check the label alignment before printing.'}
        </Message>
      </div>
    </Dialog>
  )
}
