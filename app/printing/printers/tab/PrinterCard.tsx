/*
 * Shows one printer with its facts and the buttons that act on it. Changes to the stored printer
 * go through change, which tells the outcome and then detects the printers anew. Checks and test
 * prints go through CheckButton, which shows the report that printerChecks returns. Marking a
 * printer as one's own touches neither path and only writes a setting of this device.
 */
import { authService } from '../../../auth/authService'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { showToast } from '../../../foundation/events'
import { IconButton } from '../../../ui/controls/IconButton'
import { check, device, edit, print, refresh, star, trash, user } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { Facts } from '../../../ui/lists/Facts'
import { makeDefault } from '../defaultPrinter'
import { autoDetectPrinters, isUsable } from '../detection'
import { isPrinter, type Printer } from '../printer'
import { forgetPrinter } from '../printerRegistry'
import { refusalOf } from '../refusalOf'
import { typeLabel } from '../screen/printerTexts'
import { checkPrinterConnection, type Report, selectDevice, testPrinter } from './printerChecks'
import { userPrinter } from './userPrinter'

/**
 * Takes work that has already been started and only waits for it. It catches the failure itself,
 * so callers get no rejection from the work and need no handling of their own.
 */
async function change(work: Promise<unknown>, done: string, failed: string): Promise<void> {
  try {
    await work
    showToast(done, { type: 'success' })
  } catch (error) {
    showToast(`${failed}: ${errorMessage(error)}`, { type: 'error' })
  }
  // Stands outside the try, so the printers are detected again after a failure as well as after a
  // success.
  await autoDetectPrinters()
}

/**
 * Nothing is started until the dialog is confirmed: forgetPrinter is called only inside the if,
 * because change would receive it already running.
 */
async function remove(printer: Printer): Promise<void> {
  const title = 'Are you sure you want to delete this printer?'
  if (await confirmDialog({ title, text: printer.name, confirm: 'Delete', danger: true })) {
    await change(forgetPrinter(printer), 'Printer deleted successfully!', 'Failed to delete printer')
  }
}

const setDefault = (printer: Printer) =>
  change(makeDefault(printer), 'Default printer set successfully!', 'Failed to set default printer')

export function PrinterCard({ printer, onEdit }: { printer: Printer; onEdit: () => void }) {
  // Width and auto-print may be unset. A width that is 0 or no number is shown as 80mm, and
  // auto-print reads "Yes" unless it is exactly false, the same defaults that PrinterForm fills
  // in.
  const { id, name, type, connection, paperWidth, autoPrint, isDefault } = printer
  // The setting is kept per user id, and people sharing a device each have their own mark; with
  // nobody signed in, id 0 is used.
  const mine = userPrinter(authService.user?.id ?? 0)
  const isMine = isPrinter(printer, mine.use() ?? '')
  // A network printer is taken on trust; a helper's or a cloud's has never been seen.
  const isOnline = type === 'network' ? isUsable(printer) : printer.status === 'connected'

  // Pressing it again on one's own printer writes the same id once more; there is no way here to
  // take the mark off.
  function makeMine() {
    mine.write(id)
    showToast('Your printer has been set successfully!', { type: 'success' })
  }

  // The reason from refusalOf appears only while the printer counts as offline, with "Not
  // Connected" when there is none. The star is missing on the default printer, and the two device
  // buttons exist only for USB, as they work through WebUSB.
  return (
    <li aria-label={name} className="flex min-w-0 flex-col gap-3 rounded-control border border-line p-3">
      <div>
        <h3 className="text-md font-semibold [overflow-wrap:anywhere]">{name}</h3>
        <p className="mt-1 flex flex-wrap items-center gap-2 text-sm text-muted">
          {typeLabel(printer)}
          {printer.role === 'barcode' && <State>Barcode</State>}
          {isDefault && !isOnline && <State tone="info">Default</State>}
          {isDefault && isOnline && (
            <span title="Default printer is connected locally">
              <State tone="good">Default Online</State>
            </span>
          )}
        </p>
      </div>
      <Facts
        facts={[
          ['Connection:', connection],
          ['Paper Width:', `${Number(paperWidth) || 80}mm`],
          ['Auto-print:', autoPrint === false ? 'No' : 'Yes'],
          ['Status:', isOnline ? 'Online (Connected)' : (refusalOf(printer) ?? 'Not Connected')],
        ]}
      />
      <div className="-mx-1 mt-auto -mb-1 flex flex-wrap">
        {!isDefault && <IconButton name="Set as default" icon={star} onClick={() => setDefault(printer)} />}
        <IconButton
          name={isMine ? 'My printer (click to keep)' : 'Set as my printer'}
          icon={isMine ? check : user}
          onClick={makeMine}
        />
        {type === 'usb' && (
          <>
            <CheckButton
              name="Check connection"
              icon={refresh}
              check={() => checkPrinterConnection(printer)}
            />
            <CheckButton name="Select device" icon={device} check={() => selectDevice(printer)} />
          </>
        )}
        <CheckButton name="Test print" icon={print} check={() => testPrinter(printer)} />
        <IconButton name="Edit" icon={edit} className="ml-auto" onClick={onEdit} />
        <IconButton name="Delete" icon={trash} onClick={() => remove(printer)} />
      </div>
    </li>
  )
}

/**
 * Runs a check and shows its report, with the button busy meanwhile. The length of the report
 * decides the form: a title alone becomes an error toast, a title with lines becomes a dialog.
 */
function CheckButton({ check, ...button }: { name: string; icon: string; check: () => Promise<Report> }) {
  const task = useTask()
  async function run() {
    // For example, ['Device selection cancelled by user'] leaves lines empty and ends as a toast,
    // while ['Connection Check Failed', reason] opens a dialog with one line of text.
    const [title, ...lines] = await check()
    // The browser may have allowed the device just now.
    void autoDetectPrinters()
    if (lines.length === 0) return showToast(title, { type: 'error' })
    // The lines are joined with line breaks, which only show because of whitespace-pre-line; a
    // line may hold breaks of its own.
    const text = <p className="whitespace-pre-line [overflow-wrap:anywhere]">{lines.join('\n')}</p>
    void confirmDialog({ title, text, cancel: null })
  }
  return <IconButton {...button} busy={task.isBusy} onClick={() => task.run(run)} />
}
