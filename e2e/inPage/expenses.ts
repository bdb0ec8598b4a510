import { getCurrentUserContext } from '../../app/auth/scope'
import { createEmployee } from '../../app/data/employees/employeeWrites'
import { listRecords } from '../../app/data/records/listRecords'
import { setScopeSource } from '../../app/storage/database/scope'

setScopeSource(getCurrentUserContext)

const services = {
  hire: (name: string) => createEmployee({ name }),
  advances: async () => (await listRecords('salary_payments')).map(payment => payment.advance_payment),
}

Reflect.set(window, 'expenseServices', services)
