/*
 * Publishes timeClockServices on the window, through which a journey hires employees, adds items
 * they earn by and reads the timecards.
 */
import { createEarningsItem } from '../../app/data/employees/earningItems'
import { createEmployee } from '../../app/data/employees/employeeWrites'
import { getLocalTimecards } from '../../app/data/timecards/timecards'
import type { EmployeeFields } from '../../common/records/fields/employees'

const services = {
  /** Gives the code of his ID card. */
  hire: async (fields: EmployeeFields, pin?: string) => (await createEmployee(fields, pin)).qr_code,
  addItem: (product_name: string, rate: number) => createEarningsItem({ product_name, rate }),
  // Sorted as text, so the result can be compared whatever order the cards are stored in.
  cards: async () => (await getLocalTimecards({})).map(card => `${card.employee_name} ${card.status}`).sort(),
}

Reflect.set(window, 'timeClockServices', services)
