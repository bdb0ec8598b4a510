import { useId, useState } from 'react'
import { Button } from '../../../ui/Button'
import { Choice } from '../../../ui/Choice'
import { Dialog } from '../../../ui/Dialog'
import { TextField } from '../../../ui/TextField'
import { autoDetectPrinters, type UsbPrinterDevice } from '../detection'
import type { PrinterRole } from '../printer'
import { addPrinter } from '../printerRegistry'
import { tellOutcome } from './tellOutcome'

const ROLES = [
  { value: 'receipt', label: 'POS / Receipt' },
  { value: 'barcode', label: 'Barcode' },
] as const

export function AddUsbDialog({ device, onClose }: { device: UsbPrinterDevice; onClose: () => void }) {
  const [name, setName] = useState(device.name)
  const [role, setRole] = useState<PrinterRole>('receipt')
  const [isAdding, setAdding] = useState(false)
  const formId = useId()

  async function add() {
    const printer = {
      printer_name: name.trim(),
      printer_type: 'usb',
      connection_string: device.usbId,
      is_barcode_printer: role === 'barcode',
    }
    setAdding(true)
    const isAdded = await tellOutcome(() => addPrinter(printer), {
      done: 'Printer added',
      failed: 'Failed to add printer',
    })
    setAdding(false)
    if (!isAdded) return
    onClose()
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
          event.preventDefault()
          void add()
        }}
      >
        <TextField label="Printer name" placeholder={device.name} value={name} onChange={setName} />
        <Choice label="Type" options={ROLES} value={role} onChange={setRole} />
      </form>
    </Dialog>
  )
}
