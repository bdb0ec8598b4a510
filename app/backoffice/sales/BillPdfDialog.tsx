/*
 * Offers one bill as a PDF, to download or to share. Both buttons lead to the same task, which
 * supplies the busy state and the fault text for the dialog, and a finished task calls the
 * caller's onClose.
 */
import { useState } from 'react'
import type { PrintableBill } from '../../printing/dispatch/printBillReceipt'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'

type Way = 'download' | 'share'

/** Saves or shares a bill as a PDF, and closes when that is done. */
export function BillPdfDialog({ bill, onClose }: { bill: PrintableBill; onClose: () => void }) {
  const { isBusy, fault, run } = useTask()
  // The task knows that something is running but not what; this puts the busy mark on the pressed
  // button while both are disabled.
  const [running, setRunning] = useState<Way>()

  const send = (way: Way) =>
    run(async () => {
      setRunning(way)
      // Loaded at the press, so opening the dialog does not pull in the PDF code. The import sits
      // inside the task, so its failure is handled like that of the PDF itself.
      const { downloadBillPdf, shareBillPdf } = await import('../../printing/bills/billPdf')
      if (way === 'download') await downloadBillPdf(bill)
      // A finished download closes at once. Sharing closes only on a truthy answer; otherwise the
      // dialog stays for another try or for the download.
      if (way === 'download' || (await shareBillPdf(bill))) onClose()
    }, 'Could not create the bill PDF.')

  const button = (way: Way) => ({
    disabled: isBusy,
    busy: isBusy && running === way,
    onClick: () => send(way),
  })
  const footer = (
    <>
      <Button variant="ghost" disabled={isBusy} onClick={onClose}>
        Close
      </Button>
      <Button variant="quiet" {...button('download')}>
        Download PDF
      </Button>
      <Button {...button('share')}>Share</Button>
    </>
  )
  return (
    <Dialog title="Bill PDF" size="sm" busy={isBusy} footer={footer} onClose={onClose}>
      <p>Download the bill, or open the share sheet.</p>
      <Message isFault>{fault}</Message>
    </Dialog>
  )
}
