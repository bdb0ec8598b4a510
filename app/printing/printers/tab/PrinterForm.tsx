/*
 * The dialog that adds a printer or edits a given one. The printer is turned into form values,
 * check judges them, and save sends them to the registry, makes the printer the choice of this
 * device if it became the default, and detects the printers anew. Changing the type or discovering
 * a USB device fills in fields, which can still be edited before saving.
 */
import { parseNetworkAddress } from '../../../../common/printers/networkPrinter'
import { Refusal } from '../../../../common/refusal'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { Select } from '../../../ui/controls/Select'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { FormDialog } from '../../../ui/form/FormDialog'
import { NumberField } from '../../../ui/form/NumberField'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { getLocalhostPrintServerUrl } from '../../dispatch/transports/localPrintService'
import { isNothingChosen } from '../../dispatch/transports/usbChooser'
import { webUsb } from '../../dispatch/transports/webUsb'
import { printHere } from '../defaultPrinter'
import { autoDetectPrinters, describeUsbDevice } from '../detection'
import type { Printer } from '../printer'
import { addPrinter, getAllLocalPrinters, updatePrinter } from '../printerRegistry'

const TYPES = [
  { value: 'network', label: 'Network' },
  { value: 'localhost', label: 'Localhost Print Server' },
  { value: 'usb', label: 'USB' },
  { value: 'cloud', label: 'Cloud' },
]

/**
 * Maps a printer to the field names that the registry functions take. Null gives the values of a
 * new printer: network, 80 mm, auto-print on, neither default nor barcode. A stored auto-print
 * that is unset also counts as on.
 */
const valuesOf = (printer: Printer | null) => ({
  printer_name: printer?.name ?? '',
  printer_type: printer?.type || 'network',
  connection_string: printer?.connection ?? '',
  paper_width: (Number(printer?.paperWidth) || 80) as number | null, // the field may be emptied
  auto_print: printer?.autoPrint !== false,
  is_default: printer?.isDefault ?? false,
  is_barcode_printer: printer?.role === 'barcode',
})

/**
 * Gives each field either its message or a falsy value, which means no fault. A width of 57 or 81
 * is refused, 58 and 80 pass, and an emptied field or 0 passes too, since save puts 80 in its
 * place.
 */
function check({ printer_name, printer_type, connection_string, paper_width }: ReturnType<typeof valuesOf>) {
  // Only network addresses are parsed. For the other types it is enough that the connection is not
  // blank, so a USB path or a service address is not checked for its form here.
  const needsAddress = printer_type === 'network' && !parseNetworkAddress(connection_string)
  return {
    printer_name: !printer_name.trim() && 'Enter a printer name',
    connection_string: connection_string.trim()
      ? needsAddress && 'Enter an address such as 192.168.1.50:9100'
      : 'Enter how the printer is reached',
    paper_width: !!paper_width && (paper_width < 58 || paper_width > 80) && 'Enter a width from 58 to 80',
  }
}

/**
 * The result is spread onto the connection field, so its keys must be props of TextField. Network
 * and cloud share one placeholder and have no help text.
 */
function connectionHints(type: string) {
  if (type === 'localhost') {
    return {
      placeholder: `${getLocalhostPrintServerUrl()} (Auto-filled from Printer Settings)`,
      help: 'Pre-filled from Printer Settings (IP:Port). You can edit the field above to use a different IP and port as needed.',
    }
  }
  if (type !== 'usb') return { placeholder: '192.168.1.50:9100' }
  return {
    placeholder: 'USB-XXXX-YYYY (e.g., USB-04F9-2042) or /dev/usb/lp0',
    help: webUsb()
      ? 'Click "Discover" to automatically detect your USB printer using WebUSB, or manually enter format USB-XXXX-YYYY (vendor ID and product ID in hex).'
      : 'WebUSB not supported in this browser. Use Chrome/Edge browser, or manually enter format USB-XXXX-YYYY or device path like /dev/usb/lp0',
  }
}

/** Without a printer it adds one. */
export function PrinterForm({ printer, onClose }: { printer: Printer | null; onClose: () => void }) {
  const form = useForm({
    initial: valuesOf(printer),
    check,
    async save(values, changes) {
      // Covers null from an emptied field as well as 0.
      const paper_width = values.paper_width || 80
      // An edit sends only what was changed. An emptied width is among the changes as null and
      // goes out as 80, while an untouched width must not be added, hence the test with "in". A
      // new printer sends all its values.
      const saving = printer
        ? updatePrinter(printer.id, { ...changes, ...('paper_width' in changes && { paper_width }) })
        : addPrinter({ ...values, paper_width, template_type: 'thermal_80mm' })
      // The failure is thrown on as a Refusal with the reason in its text, so nothing below runs:
      // no default is chosen and no success is told.
      await saving.catch(error => {
        throw new Refusal(
          `${printer ? 'Failed to update printer' : 'Failed to add printer'}: ${errorMessage(error)}`,
        )
      })
      // The list is read after saving because printHere needs the stored printer, which for a new
      // one did not exist before. Saving without switching the default on skips the reading.
      const chosen = changes.is_default && (await getAllLocalPrinters()).find(one => one.isDefault)
      if (chosen) printHere(chosen)
      await autoDetectPrinters()
      showToast(printer ? 'Printer updated successfully!' : 'Printer added successfully!', {
        type: 'success',
      })
    },
  })
  const { printer_name, printer_type } = form.values
  // Holds the WebUSB access itself, not just a flag, and is falsy for another type or a browser
  // without it; then there is no Discover button.
  const usb = printer_type === 'usb' && webUsb()

  // Choosing the localhost type replaces whatever stood in the connection field with the service
  // address. Switching to another type leaves the field as it is, that address included.
  function changeType(printer_type: string) {
    const isService = printer_type === 'localhost'
    form.set({ printer_type, ...(isService && { connection_string: getLocalhostPrintServerUrl() }) })
  }

  async function discover() {
    if (!usb) return
    try {
      // With an empty filter list the browser offers all devices and not only printers, so the
      // person has to pick the right one.
      const { usbId, name } = describeUsbDevice(await usb.requestDevice({ filters: [] }))
      // The connection is overwritten, but a name already typed stays; the name of the device only
      // fills an empty field.
      form.set({ connection_string: usbId, printer_name: printer_name || name })
      showToast(`USB Printer Discovered! Printer: ${name}. Connection: ${usbId}`, { type: 'success' })
    } catch (error) {
      // A chooser left without a choice is no failure and passes without a message.
      if (isNothingChosen(error)) return
      showToast(`Failed to discover USB printer: ${errorMessage(error)}`, { type: 'error' })
    }
  }

  return (
    <FormDialog
      title={printer ? 'Edit Printer' : 'Add Printer'}
      busyLabel="Saving..."
      form={form}
      onClose={onClose}
    >
      <TextField label="Printer Name *" {...form.field('printer_name')} />
      <Select label="Printer Type *" options={TYPES} value={printer_type} onChange={changeType} />
      <TextField
        label="Connection String * (IP:Port or Device Path)"
        autoCapitalize="none"
        {...connectionHints(printer_type)}
        {...form.field('connection_string')}
      />
      {usb && (
        <div>
          <Button variant="quiet" title="Discover USB printer using WebUSB" onClick={discover}>
            Discover
          </Button>
        </div>
      )}
      <NumberField
        label="Paper Width (mm)"
        kind="whole"
        className="max-w-40"
        {...form.field('paper_width')}
      />
      <div>
        <ToggleRow label="Auto-print on sale" {...form.toggle('auto_print')} />
        <ToggleRow label="Set as default" {...form.toggle('is_default')} />
        <ToggleRow label="Barcode Printer" {...form.toggle('is_barcode_printer')} />
      </div>
    </FormDialog>
  )
}
