/*
 * Shows one employee as a card: photo, name, badges for his roles and a switch for active or not.
 * It keeps no state and saves nothing itself; the photo and the Edit button both call `onEdit`,
 * the switch calls `onSetActive`, and a new look comes with the next `employee` passed in.
 */
import { isCashierAdminEmployee, isEmployeesAdmin, isYes } from '../../../../common/staff/employees'
import { type Employee, employeeName } from '../../../data/employees/employees'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { cash, receipt, shield, star } from '../../../ui/controls/icons'
import { EmployeeAvatar } from '../EmployeeAvatar'
import { isListedActive } from '../isListedActive'

/**
 * Each badge decides for itself from the record, so a card may carry several or none. They are
 * stacked in this order, and the title doubles as the React key, so it must be unique.
 */
const BADGES: { title: string; icon: string; isHis: (employee: Employee) => boolean }[] = [
  { title: 'POS Admin', icon: star, isHis: isCashierAdminEmployee },
  {
    title: 'POS Cashier',
    icon: receipt,
    // The admin badge stands in for this one: a cashier who is also POS admin gets the star
    // without the receipt.
    isHis: one => isYes(one.is_pos_cashier) && !isCashierAdminEmployee(one),
  },
  { title: 'Employees Admin', icon: shield, isHis: isEmployeesAdmin },
  { title: 'Product earnings', icon: cash, isHis: one => isYes(one.pay_for_products) },
]

interface EmployeePhotoCardProps {
  employee: Employee
  /**
   * False locks the photo and the switch and drops the Edit button; the card still shows
   * everything else.
   */
  mayEdit: boolean
  onEdit: () => void
  /**
   * Gets the state that is wanted, not the present one.
   */
  onSetActive: (isActive: boolean) => void
}

export function EmployeePhotoCard({ employee, mayEdit, onEdit, onSetActive }: EmployeePhotoCardProps) {
  const name = employeeName(employee)
  // The switch is controlled by the record: after a press it keeps its old state until the parent
  // passes a changed employee, so it doesn't show a change that the record lacks.
  const isActive = isListedActive(employee)
  return (
    <article aria-label={name} className="relative min-w-0 overflow-clip rounded-card bg-raised">
      <button
        type="button"
        title={name}
        className="block w-full rounded-card text-left -outline-offset-2 disabled:cursor-default"
        disabled={!mayEdit}
        onClick={onEdit}
      >
        <EmployeeAvatar employee={employee} className="aspect-square w-full text-3xl" />
        <span className="block truncate px-3 pt-2 font-semibold">{name}</span>
      </button>
      <div className="absolute top-2 right-2 grid gap-1">
        {BADGES.filter(({ isHis }) => isHis(employee)).map(({ title, icon }) => (
          <span
            key={title}
            role="img"
            aria-label={title}
            title={title}
            className="rounded-full bg-surface p-1.5"
          >
            <Icon of={icon} size={16} />
          </span>
        ))}
      </div>
      <div className="flex min-h-control items-center justify-between pr-1 pb-1 pl-3">
        <label
          title={isActive ? 'Active' : 'Inactive'}
          className="flex min-h-control items-center gap-2 text-sm"
        >
          <input
            type="checkbox"
            role="switch"
            className="ui-switch"
            aria-label={`Active status for ${name}`}
            aria-checked={isActive}
            checked={isActive}
            disabled={!mayEdit}
            onChange={() => onSetActive(!isActive)}
          />
          {isActive ? 'On' : 'Off'}
        </label>
        {mayEdit && (
          <Button variant="ghost" size="sm" onClick={onEdit}>
            Edit
          </Button>
        )}
      </div>
    </article>
  )
}
