import type { BankKinds } from './banks'
import type { CatalogueKinds } from './catalogue'
import type { CustomerKinds } from './customers'
import type { EmployeeKinds } from './employees'
import type { ExpenseKinds } from './expenses'
import type { KeypadKinds } from './keypad'
import type { LedgerKinds } from './ledger'
import type { PaymentMethodKinds } from './paymentMethods'
import type { PayrollKinds } from './payroll'
import type { PrintingKinds } from './printing'
import type { RegisterKinds } from './registers'
import type { SaleLineKinds } from './saleLines'
import type { SaleKinds } from './sales'
import type { SupplierKinds } from './suppliers'

/**
 * The own fields of each kind, as devices write them. Whoever first writes a kind declares it in the file of its
 * subject, without an index signature: a misspelt field must not compile. A field is required only when every record
 * of the kind has it, whoever made it.
 */
export interface KindFields
  extends BankKinds,
    CatalogueKinds,
    CustomerKinds,
    EmployeeKinds,
    ExpenseKinds,
    KeypadKinds,
    PaymentMethodKinds,
    PayrollKinds,
    LedgerKinds,
    PrintingKinds,
    RegisterKinds,
    SaleKinds,
    SaleLineKinds,
    SupplierKinds {}
