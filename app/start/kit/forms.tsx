/*
 * Shows the form controls with working state in one card and opens a small form dialog on demand.
 * The date, period and search fields live in component state, while the switch reads and writes a
 * device setting. The task button and the form's save can both end in the same delayed refusal, so
 * waiting and failing can be seen without any server.
 */
import { useState } from 'react'
import { Refusal } from '../../../common/refusal'
import { businessMonthRangeYmd, formatBusinessDateYmd } from '../../../common/time/time'
import { deviceSetting } from '../../foundation/deviceSetting'
import { showToast } from '../../foundation/events'
import { lsColon } from '../../foundation/slot'
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { useLongPress } from '../../ui/controls/useLongPress'
import { DateField } from '../../ui/form/DateField'
import { DateRangeField } from '../../ui/form/DateRangeField'
import { FormDialog } from '../../ui/form/FormDialog'
import { FoldedSection, FormSection } from '../../ui/form/FormSection'
import { Message } from '../../ui/form/Message'
import { SearchField } from '../../ui/form/SearchField'
import { TextField } from '../../ui/form/TextField'
import { useDebounced } from '../../ui/form/useDebounced'
import { useForm } from '../../ui/form/useForm'
import { useTask } from '../../ui/form/useTask'

/**
 * Only the boolean true counts as on. Undefined, null or the text "true" handed to this reader
 * gives false, so the switch starts off on a device with nothing kept.
 */
const keptChoice = deviceSetting(lsColon('kitSample'), stored => stored === true)

/**
 * Never resolves: after 800 ms it rejects with a Refusal carrying the given reason. The wait
 * leaves time to see the busy state before the fault appears.
 */
async function refuseSlowly(reason: string) {
  await new Promise(resolve => setTimeout(resolve, 800))
  throw new Refusal(reason)
}

export function FormSamples() {
  const [day, setDay] = useState(formatBusinessDateYmd())
  const [period, setPeriod] = useState(businessMonthRangeYmd())
  const [search, setSearch] = useState('')
  const [isFormOpen, setFormOpen] = useState(false)
  // The help line uses this later value, so it follows the typing only after a pause of 400 ms.
  // While it is empty, the && yields an empty string and no sentence is built.
  const searched = useDebounced(search, 400)
  const task = useTask()
  const press = useLongPress({ onTap: () => showToast('Tapped'), onHold: () => showToast('Held') })
  return (
    <Card title="Forms and days">
      <div className="grid gap-3.5 sm:grid-cols-2">
        <DateField label="Bill date" value={day} onChange={setDay} max={formatBusinessDateYmd()} />
        <DateRangeField label="Period" value={period} onChange={setPeriod} />
        <SearchField
          label="Search customers"
          placeholder="Name, phone or code"
          help={searched && `Searched for ${searched}`}
          value={search}
          onChange={setSearch}
        />
        <ToggleRow
          as="switch"
          label="Kept on this device"
          checked={keptChoice.use()}
          onChange={keptChoice.write}
        />
        <div className="flex flex-wrap gap-2 sm:col-span-2">
          <Button variant="quiet" onClick={() => setFormOpen(true)}>
            Open a form
          </Button>
          <Button
            variant="quiet"
            busy={task.isBusy}
            onClick={() => task.run(() => refuseSlowly('Nothing to send.'))}
          >
            Run a task
          </Button>
          <Button variant="quiet" {...press}>
            Tap or hold
          </Button>
        </div>
        <Message isFault>{task.fault}</Message>
      </div>
      {isFormOpen && <SampleForm onClose={() => setFormOpen(false)} />}
    </Card>
  )
}

/**
 * Mounted only while the form is open, so each opening begins again with the initial values.
 */
function SampleForm({ onClose }: { onClose: () => void }) {
  const form = useForm({
    initial: { name: '', born: '', isWholesale: false },
    // A name of spaces trims to nothing and gives the message; a filled name gives false, which
    // stands for no fault.
    check: values => ({ name: !values.name.trim() && 'Enter a name.' }),
    // The match is exact: "Nimali" leads to the refusal after the wait, while "nimali" gives false
    // at once and nothing is stored.
    save: values => values.name === 'Nimali' && refuseSlowly('Nimali is a customer already.'),
  })
  return (
    <FormDialog title="New customer" about="The name Nimali is refused." form={form} onClose={onClose}>
      <TextField label="Name" {...form.field('name')} />
      <FormSection title="For the birthday offer">
        <DateField label="Date of birth" {...form.field('born')} />
      </FormSection>
      <FoldedSection title="More" about="What few customers need">
        <ToggleRow label="Buys wholesale" {...form.toggle('isWholesale')} />
      </FoldedSection>
    </FormDialog>
  )
}
