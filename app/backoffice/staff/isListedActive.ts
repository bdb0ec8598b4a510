import { isActiveEmployee } from '../../../common/staff/employees'
import type { Employee } from '../../data/employees/employees'

/** The till lets somebody without any status work; here he is active only once that was said. */
export const isListedActive = (employee: Employee) => Boolean(employee.status) && isActiveEmployee(employee)
