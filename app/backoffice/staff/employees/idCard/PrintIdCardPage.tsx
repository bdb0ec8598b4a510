/*
 * Lets the user pick an employee, see the ID card and download it as a PDF. The list is narrowed
 * first by who may see a card and then by the search, while the choice is looked up before the
 * search. Preview and download read the card separately: the preview makes do without a code, but
 * the download first ensures one. Faults of the download are shown through the task that runs it.
 */
import { useEffect, useRef, useState } from 'react'
import { Refusal } from '../../../../../common/refusal'
import { approvesByCard } from '../../../../../common/staff/approvers'
import { hasCard } from '../../../../../common/staff/cardCodes'
import { isActiveEmployee } from '../../../../../common/staff/employees'
import { usePermissions } from '../../../../auth/permissions'
import { type Employee, employeeName, searchEmployees } from '../../../../data/employees/employees'
import { ensureEmployeeQrCode, readCardCode } from '../../../../data/employees/employeeWrites'
import { useEmployees } from '../../../../data/employees/useEmployees'
import { keyOf } from '../../../../data/records/links'
import { saveFile } from '../../../../documents/files'
import { showToast } from '../../../../foundation/events'
import { useLive } from '../../../../storage/live/useLive'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { download, users } from '../../../../ui/controls/icons'
import { State } from '../../../../ui/controls/State'
import { Message } from '../../../../ui/form/Message'
import { SearchField } from '../../../../ui/form/SearchField'
import { useTask } from '../../../../ui/form/useTask'
import { List, ListRow } from '../../../../ui/lists/List'
import { ListCard } from '../../../../ui/lists/ListCard'
import { EmployeeAvatar } from '../../EmployeeAvatar'
import { drawIdCard, ID_CARD_HEIGHT_PX, ID_CARD_WIDTH_PX } from './drawIdCard'
import { buildEmployeeIdCardPdf, readIdCard } from './idCard'

export function PrintIdCardPage() {
  const { may, isOwnerOrAdmin } = usePermissions()
  const { data = [], forms } = useEmployees()
  const [search, setSearch] = useState('')
  const [chosenKey, setChosenKey] = useState<string | null>(null)
  const task = useTask()
  // Matters only for a card that has no code yet; one with a code can be downloaded without this
  // right.
  const mayEdit = may('employees', 'update')
  // Some cards approve as a PIN does, so only those see them who could set another PIN.
  const employees = data
    .filter(one => isOwnerOrAdmin || !approvesByCard(one))
    .sort((a, b) => Number(isActiveEmployee(b)) - Number(isActiveEmployee(a)))
  // The filter above has made a new array, so sorting active employees to the front leaves the
  // loaded data in its order.
  const found = searchEmployees(employees, search)
  // Looked up in the unsearched list, so typing a search does not change the card on show. Keeping
  // the key rather than the employee picks up the fresh record after an update. With no choice
  // made, or the chosen one gone from the list, the first employee stands in.
  const chosen = employees.find(employee => keyOf(employee) === chosenKey) ?? employees[0]

  // Runs inside task.run. The steps must keep their order: the refusals come before anything is
  // ensured, and the code must exist before the card is read and drawn into the PDF.
  async function saveCard() {
    if (!chosen) throw new Refusal('Select an employee')
    // A card whose code is not stored would clock nobody in.
    if (!hasCard(chosen) && !mayEdit)
      throw new Refusal(
        'This employee needs a new QR code. Ask somebody who may edit staff to print the card.',
      )
    // The steps below use the employee returned here, not the chosen one, which may still lack a
    // code.
    const employee = await ensureEmployeeQrCode(chosen)
    // Unlike in the preview, a failure to read the code is not caught, so it ends the download
    // instead of giving a card without one.
    const card = await readIdCard(employee, await readCardCode(employee))
    const { blob, fileName } = await buildEmployeeIdCardPdf(card)
    await saveFile(blob, fileName)
    // Reached only after the file has been saved; a failure in any step above skips it.
    showToast(`Downloaded ${fileName}`, { type: 'success' })
  }

  // Rows are marked by comparing objects, so the search has to hand back the same employee objects
  // that the choice is taken from.
  const renderRow = (employee: Employee) => (
    <ListRow
      start={<EmployeeAvatar employee={employee} />}
      title={employeeName(employee)}
      note={hasCard(employee) ? 'QR ready' : 'QR will be generated'}
      end={isActiveEmployee(employee) ? undefined : <State>Inactive</State>}
      selected={employee === chosen}
      onClick={() => {
        setChosenKey(keyOf(employee))
        // A fault from the last download belongs to the employee chosen before.
        task.setFault('')
      }}
    />
  )

  // The note on cashiers and admins appears only when the permission filter has taken somebody
  // out; a search alone does not bring it up.
  return (
    <div className="grid grid-cols-1 gap-space">
      <div className="flex items-center justify-between gap-2">
        <SearchField
          label="Search employee"
          placeholder="Search employee…"
          className="min-w-0 flex-1 sm:max-w-96"
          value={search}
          onChange={setSearch}
        />
        <Button
          disabled={!chosen}
          busy={task.isBusy}
          onClick={() => task.run(saveCard, 'Failed to create ID card PDF')}
        >
          {!task.isBusy && <Icon of={download} />}
          {task.isBusy ? 'Creating…' : 'Download PDF'}
        </Button>
      </div>
      {employees.length < data.length && (
        <p className="text-sm text-muted">
          Cards of cashiers and admins are printed by the owner or an admin.
        </p>
      )}
      <Message isFault>{task.fault}</Message>
      <div className="grid grid-cols-1 items-start gap-space sm:grid-cols-[minmax(0,1fr)_auto]">
        {/* On a phone the card lies below the list, which must leave it in reach. */}
        <div className="rounded-card max-sm:max-h-64 max-sm:overflow-y-auto">
          <ListCard title="Employees" count={found.length}>
            <List
              {...forms}
              items={found}
              getKey={keyOf}
              renderItem={renderRow}
              resetKey={search}
              loadingText="Loading employees…"
              faultTitle="Failed to load employees"
              empty={{ icon: users, title: 'No employees found' }}
            />
          </ListCard>
        </div>
        <Preview employee={chosen} />
      </div>
    </div>
  )
}

/**
 * Stands in while there is no employee to show, so that the preview keeps its place with this text
 * as the name.
 */
const NOBODY = { name: 'Select employee' }

function Preview({ employee = NOBODY }: { employee?: Partial<Employee> }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // Depends on the key and the update time rather than on the employee object, so a new object for
  // an unchanged record asks for no new card. A code that can't be read becomes null, and the rest
  // of the card can still be shown.
  const { data: card } = useLive(
    ['business_receipt_settings'],
    async () => readIdCard(employee, await readCardCode(employee).catch(() => null)),
    [employee.pk, employee.updated_at],
  )
  // Drawing waits for an effect because the canvas exists only once React has put it on the page.
  useEffect(() => {
    // Without a card nothing is drawn or wiped, so the old picture stays on the canvas, hidden by
    // its class.
    if (canvas.current && card) drawIdCard(canvas.current, card)
  }, [card])
  // The canvas stays mounted while a card loads, which keeps the layout still. Its width and
  // height set the pixels drawn on; the classes set the size on screen.
  return (
    <section aria-label="Preview" className="ui-card grid justify-items-center gap-3 sm:sticky sm:top-20">
      <canvas
        ref={canvas}
        role="img"
        aria-label={`ID card of ${employeeName(employee)}`}
        title={hasCard(employee) ? undefined : 'Generated on download'}
        width={ID_CARD_WIDTH_PX}
        height={ID_CARD_HEIGHT_PX}
        // The last one's card must not stand under the next one's name while a photo loads.
        className={classes('w-60 rounded-control wide:w-72', !card && 'invisible')}
      />
      <p className="w-60 text-center text-xs text-muted">
        Logo + business name → round photo → name → QR. CR80 print size.
      </p>
    </section>
  )
}
