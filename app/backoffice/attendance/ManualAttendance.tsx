import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { Employee } from '../../data/employees/employees'
import { isApproved } from './entry/isApproved'
import { ManualAttendanceDialog } from './entry/ManualAttendanceDialog'

/** Asks an Employees Admin, and then for the day: of this employee, or of one who is chosen there. */
export function ManualAttendance({ employee, onClose }: { employee?: Employee; onClose: () => void }) {
  const [isOpen, setOpen] = useState(false)
  const hasAsked = useRef(false)
  const answer = useEffectEvent((isAllowed: boolean) => (isAllowed ? setOpen(true) : onClose()))
  useEffect(() => {
    if (!hasAsked.current) isApproved('manual').then(answer, () => answer(false))
    hasAsked.current = true
  }, [])
  return isOpen && <ManualAttendanceDialog preset={employee} onClose={onClose} />
}
