import { useState } from 'react'
import { type Employee, employeeName, employeePhoto } from '../../data/employees/employees'
import { classes } from '../../ui/classes'
import { initialOf, initialsOf } from './initials'
import { avatarColor } from './ownColors'

interface EmployeeAvatarProps {
  /** Of somebody who is known by a record's `employee_name` only: `{ name }`. */
  employee: Partial<Employee>
  /** Its size, its corners and the size of the letter. */
  className?: string
  hasTwoInitials?: boolean
}

/** His photo, or else his initial on his own colour. The name belongs beside it. */
export function EmployeeAvatar({
  employee,
  hasTwoInitials,
  className = 'size-9 rounded-full',
}: EmployeeAvatarProps) {
  const [missing, setMissing] = useState('')
  const [name, photo] = [employeeName(employee), employeePhoto(employee)]
  if (photo && photo !== missing) {
    return (
      <img
        src={photo}
        alt=""
        loading="lazy"
        decoding="async"
        className={classes('shrink-0 object-cover', className)}
        onError={() => setMissing(photo)}
      />
    )
  }
  return (
    <span
      aria-hidden="true"
      // Drawn, not written: the letter is no part of a button's words.
      data-initial={hasTwoInitials ? initialsOf(name) : initialOf(name)}
      className={classes(
        'grid shrink-0 place-items-center font-semibold text-on-accent before:content-[attr(data-initial)]',
        className,
      )}
      style={{ background: avatarColor(name) }}
    />
  )
}
