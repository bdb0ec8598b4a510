/*
 * Asks for the name and kind of one detected USB device and registers it as a printer. Submitting
 * the form runs add, which keeps the dialog busy during the call, closes it on success and then
 * has the printers detected again. After a failure the dialog stays open with what was typed.
 */
import { useId, useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Choice } from '../../../ui/controls/Choice'
import { TextField } from '../../../ui/form/TextField'
import { Dialog } from '../../../ui/layers/Dialog'
import { autoDetectPrinters, type UsbPrinterDevice } from '../detection'
import { addPrinter } from '../printerRegistry'
import { tellOutcome } from './tellOutcome'

/**
 * The values are what is_barcode_printer takes, so the choice goes into the request without
 * translation.
 */
const TYPES = [
  { value: false, label: 'POS / Receipt' },
  { value: true, label: 'Barcode' },
]

export function AddUsbDialog({ device, onClose }: { device: UsbPrinterDevice; onClose: () => void }) {
  // The device's own name is the suggestion. Emptying the field disables the submit button rather
  // than falling back to it.
  const [name, setName] = useState(device.name)
  const [isBarcode, setBarcode] = useState(false)
  const [isAdding, setAdding] = useState(false)
  // The submit button stands in the dialog's footer, outside the form element, and this id ties
  // the two together.
  const formId = useId()

  async function add() {
    const printer = {
      printer_name: name.trim(),
      printer_type: 'usb',
      connection_string: device.usbId,
      is_barcode_printer: isBarcode,
    }
    setAdding(true)
    const isAdded = await tellOutcome(() => addPrinter(printer), {
      done: 'Printer added',
      failed: 'Failed to add printer',
    })
    setAdding(false)
    if (!isAdded) return
    onClose()
    // Comes after the close, so the person does not wait for the detection.
    await autoDetectPrinters()
  }

  return (
    <Dialog
      title="Add USB printer"
      size="sm"
      historyMark="printerSettings-ovl-"
      busy={isAdding}
      onClose={onClose}
      footer={
        <>
          <Button variant="quiet" disabled={isAdding} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" form={formId} busy={isAdding} disabled={!name.trim()}>
            {isAdding ? 'Adding…' : 'Add printer'}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className="grid gap-4"
        onSubmit={event => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          void add()
        }}
      >
        <TextField label="Printer name" placeholder={device.name} value={name} onChange={setName} />
        <Choice label="Type" options={TYPES} value={isBarcode} onChange={setBarcode} />
      </form>
    </Dialog>
  )
}
