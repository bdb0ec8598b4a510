/*
 * A form for adding a receipt printer by its address. A test result is kept together with the
 * address it was made for, and counts only while the fields still give that address. The plain Add
 * button needs such a success; the manual one asks for confirmation instead. After adding, the
 * form is emptied and the printers are detected again.
 */
import { useState } from 'react'
import { hostFault, portFault, USUAL_PRINTER_PORT } from '../../../../common/printers/networkPrinter'
import { showToast } from '../../../foundation/events'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { TextField } from '../../../ui/form/TextField'
import { TypedFigureField } from '../../../ui/form/TypedFigureField'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { useChangedWork } from '../../../ui/layers/unsavedWork'
import { autoDetectPrinters } from '../detection'
import { addPrinter } from '../printerRegistry'
import { refusalOf } from '../refusalOf'
import { type NetworkTest, testNetworkPrinter } from './networkTest'
import { Section } from './Section'
import { tellOutcome } from './tellOutcome'

/**
 * The port is kept as text, as the field needs it, and becomes a number only for the address.
 */
const EMPTY = { name: '', host: '', port: String(USUAL_PRINTER_PORT) }

export function NetworkSection() {
  const [values, setValues] = useState(EMPTY)
  useChangedWork(values)
  /** Faults show once a button needed the field: the test needs no name. */
  const [pressed, setPressed] = useState<'test' | 'add' | null>(null)
  const [lastTest, setLastTest] = useState<(NetworkTest & { connection: string }) | null>(null)
  // Separate tasks, so each button shows only its own work.
  const testing = useTask()
  const adding = useTask()

  // Spaces around the host and leading zeros in the port do not make another address.
  const address = { host: values.host.trim(), port: Number(values.port) }
  const connection = `${address.host}:${address.port}`
  const result = lastTest?.connection === connection ? lastTest : null
  const faults = {
    name: !values.name.trim() && 'Enter a printer name',
    host: hostFault(values.host),
    port: portFault(values.port),
  }
  // Builds the props that the inputs share. The name shows its fault only after an add, host and
  // port after either button; a missing fault becomes undefined.
  const field = (name: keyof typeof EMPTY) => ({
    value: values[name],
    onChange: (value: string) => setValues(before => ({ ...before, [name]: value })),
    fault: ((name === 'name' ? pressed === 'add' : pressed) && faults[name]) || undefined,
  })

  async function test() {
    // Set before the checks, so that the faults which stop the test become visible.
    setPressed('test')
    if (faults.host || faults.port) return
    const outcome = await testNetworkPrinter(address)
    // The connection is that of the render in which the test began. If the address was edited
    // meanwhile, the result is stored but not shown for the new one.
    setLastTest({ ...outcome, connection })
    // A success that is marked unchecked is told as information with its own message, not as a
    // passed test.
    if (outcome.success && !outcome.isUnchecked) showToast('Network printer test passed', { type: 'success' })
    else showToast(outcome.message, { type: outcome.success ? 'info' : 'error' })
  }

  // The manual path skips the test but not the checks of name, host and port.
  async function add(isManual: boolean) {
    setPressed('add')
    if (faults.name || faults.host || faults.port) return
    const question = { title: 'Add this printer without a successful test?', confirm: 'Add' }
    // Asked outside the task, so the buttons do not read "Adding…" while the question is open.
    if (isManual && !(await confirmDialog(question))) return
    const printer = {
      printer_name: values.name.trim(),
      printer_type: 'network',
      connection_string: connection,
      is_barcode_printer: false,
      paper_width: 80,
    }
    // If adding fails, the fields and the test result stay for another try. On success pressed is
    // reset along with the fields, or the emptied form would show its faults at once.
    await adding.run(async () => {
      const done = isManual ? 'Network POS printer added (manual)' : 'Network POS printer added'
      if (!(await tellOutcome(() => addPrinter(printer), { done, failed: 'Failed to add network printer' })))
        return
      setValues(EMPTY)
      setPressed(null)
      setLastTest(null)
      await autoDetectPrinters()
    })
  }

  return (
    <Section title="Add network POS printer">
      <p className="text-muted">LAN receipt printer by IP. Then select it in Choose printers.</p>
      <TextField label="Name" placeholder="Counter Network POS" {...field('name')} />
      <div className="grid grid-cols-[minmax(0,1fr)_7rem] items-start gap-3">
        <TextField label="IP / Host" placeholder="192.168.1.50" autoCapitalize="none" {...field('host')} />
        <TypedFigureField label="Port" placeholder={EMPTY.port} kind="whole" {...field('port')} />
      </div>
      <div className="flex items-center gap-3">
        <Button variant="quiet" busy={testing.isBusy} onClick={() => testing.run(test)}>
          {testing.isBusy ? 'Testing…' : 'Test'}
        </Button>
        <p
          role="status"
          className={classes(
            'min-w-0 text-sm',
            result && !result.success && !testing.isBusy ? 'text-bad' : 'text-muted',
          )}
        >
          {testing.isBusy ? 'Checking…' : testing.fault || describe(result)}
        </p>
      </div>
      {result?.success === false && !refusalOf({ type: 'network', connection }) && (
        <p className="text-sm text-muted">If it printed but test failed, use Add manually.</p>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          variant="quiet"
          title={result?.success ? undefined : 'Test network printer first before adding'}
          disabled={adding.isBusy || !result?.success}
          onClick={() => add(false)}
        >
          {adding.isBusy ? 'Adding…' : 'Add'}
        </Button>
        <Button
          variant="ghost"
          title="Add when browser blocks the test but printer works"
          disabled={adding.isBusy}
          onClick={() => add(true)}
        >
          {adding.isBusy ? 'Adding…' : 'Add manually'}
        </Button>
      </div>
    </Section>
  )
}

/**
 * Null covers both no test at all and a test of another address.
 */
const describe = (result: NetworkTest | null) =>
  result ? `${result.success ? 'OK' : 'Fail'}: ${result.message}` : 'Test before adding'
