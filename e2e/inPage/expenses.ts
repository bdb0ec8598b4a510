/*
 * Gives a test of the expenses page the suppliers and employees it needs, and reads back what was
 * paid to employees in advance.
 */
import { getCurrentUserContext } from '../../app/auth/scope'
import { createEmployee } from '../../app/data/employees/employeeWrites'
import { listRecords } from '../../app/data/records/listRecords'
import { saveRecords } from '../../app/data/records/saveRecords'
import { setScopeSource } from '../../app/storage/database/scope'

setScopeSource(getCurrentUserContext)

const services = {
  addSupplier: (supplier_name: string) =>
    saveRecords(records => records.create('suppliers', { supplier_name })),
  hire: (name: string) => createEmployee({ name }),
  // One entry for each salary payment, not a sum.
  advances: async () => (await listRecords('salary_payments')).map(payment => payment.advance_payment),
}

Reflect.set(window, 'expenseServices', services)
