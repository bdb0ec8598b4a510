/*
 * Holds a list of the app's forms and keeps it complete, then works through those that need no
 * special history. One test searches the source for files that build a form and compares them with
 * the three lists here. The other takes each walk in turn: it goes to the page, opens the form,
 * enters a record and expects it to be stored as typed. A new form therefore fails the first test
 * until it is put in one of the lists. A walk names the buttons to press, the one that saves, the
 * kind of record and any values that have to be chosen or typed specially.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { enterRecord, type FormWalk, press } from './support/forms'
import { OtherDevice } from './support/otherDevice'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { registerOf } from './support/till'

/**
 * Found from this file's own place, so the search works from any working directory. The paths in
 * the lists are relative to this folder.
 */
const APP = join(import.meta.dirname, '../app')
/**
 * The buttons that lead to the full settings. The walks for settings forms put their own tab after
 * these.
 */
const SETTINGS = ['Open Settings', 'More settings', 'Open full settings']

/** By the file of the form. */
const WALKS: Record<string, FormWalk> = {
  'backoffice/customers/directory/CustomerFormDialog.tsx': {
    page: ['Open Customers'],
    open: ['Add Customer'],
    save: 'Create',
    kind: 'customers',
  },
  'backoffice/suppliers/form/SupplierFormDialog.tsx': {
    page: ['Open Suppliers'],
    open: ['Add Supplier'],
    save: 'Save Supplier',
    kind: 'suppliers',
  },
  'backoffice/bills/SupplierBillForm.tsx': {
    page: ['Open Supplier Bills'],
    open: ['Add Supplier Bill'],
    save: 'Add Supplier Bill',
    kind: 'supplier_bills',
    chosen: { 'Supplier *': 'Text' },
  },
  'backoffice/ledger/accounts/AccountFormDialog.tsx': {
    page: ['Open Accounts'],
    open: ['Actions', 'Add Account'],
    save: 'Create Account',
    kind: 'accounts',
  },
  'backoffice/expenses/ExpenseModal.tsx': {
    page: ['Open Expenses'],
    open: ['Add Expense'],
    save: 'Add Expense',
    kind: 'expenses',
  },
  'backoffice/staff/EarningItemsDialog.tsx': {
    page: ['Open Employees', 'Open Product Earnings'],
    open: ['+ Add item'],
    save: 'Save',
    kind: 'employee_earnings_items',
  },
  'backoffice/payroll/loans/NewLoanDialog.tsx': {
    page: ['Open Employees', 'Open Employee Loans'],
    open: ['New Loan'],
    save: 'Create',
    afterwards: ['Close'],
    kind: 'employee_loans',
    chosen: { Employee: 'Asha' },
  },
  'backoffice/payroll/DayOffDialog.tsx': {
    page: ['Open Employees', 'Open Day Off'],
    open: ['+ Add Day Off'],
    save: 'Create pending',
    kind: 'employee_dayoffs',
    chosen: { Employee: 'Asha' },
  },
  'settings/payments/PaymentMethodForm.tsx': {
    page: [...SETTINGS, 'Payment Methods'],
    open: ['Add Payment Method'],
    save: 'Add Payment Method',
    kind: 'pos_v3_payment_methods',
    typed: { 'Method Code * (e.g., cash, card, upi)': 'wallet#', 'Display Order': '7' },
  },
  'settings/keypad/CustomButtonForm.tsx': {
    page: [...SETTINGS, 'Custom Buttons'],
    open: ['Add Custom Button'],
    save: 'Add Button',
    kind: 'pos_v3_custom_buttons',
    typed: { 'Display Order': '7' },
  },
  'printing/printers/tab/PrinterForm.tsx': {
    page: [...SETTINGS, 'Printers'],
    open: ['Add Printer'],
    save: 'Save',
    kind: 'pos_v3_printers',
    typed: {
      'Connection String * (IP:Port or Device Path)': '192.168.1.50:9100',
      'Paper Width (mm)': '72',
    },
  },
}

/** The journeys that work with the other forms: these need a past, a right or an outside service first. */
const WORKED_IN: Record<string, string[]> = {
  accounts: [
    'backoffice/ledger/accounts/PaymentLimitsDialog.tsx',
    'backoffice/ledger/transaction/EntryDialog.tsx',
  ],
  addressLabels: [
    'printing/addresses/screen/setup/AddressPrintSettingsDialog.tsx',
    'printing/addresses/screen/forms/AddressFormCard.tsx',
    'printing/addresses/screen/forms/ContactAddressDialog.tsx',
  ],
  attendance: [
    'backoffice/attendance/entry/EditAttendanceDialog.tsx',
    'backoffice/attendance/entry/ManualAttendanceDialog.tsx',
    'backoffice/attendance/recalculation/PayRecalculationDialog.tsx',
  ],
  cashRegistry: [
    'backoffice/registers/forms/CloseForm.tsx',
    'backoffice/registers/forms/MovementForm.tsx',
    'backoffice/registers/forms/OpenForm.tsx',
    'backoffice/registers/report/Corrections.tsx',
    'till/register/CashOutModal.tsx',
  ],
  credit: ['backoffice/customers/account/PaymentEditDialog.tsx', 'till/customer/CustomerFormModal.tsx'],
  employees: [
    'backoffice/staff/employees/form/EmployeeFormWizard.tsx',
    'backoffice/staff/employees/form/PayLists.tsx',
  ],
  firstLabels: ['printing/labels/first/templates/StickerTemplateEditor.tsx'],
  messages: ['channels/messages/useBillMessageAction.tsx', 'till/payment/SaleCustomerForm.tsx'],
  productActions: [
    'backoffice/productForm/history/EditCostDialog.tsx',
    'backoffice/productForm/history/EditSupplierBillDialog.tsx',
    'backoffice/catalogue/actions/dialogs/BulkEditDialog.tsx',
    'backoffice/catalogue/actions/dialogs/RenameGroupDialog.tsx',
    'backoffice/catalogue/actions/dialogs/StickerCountDialog.tsx',
    'backoffice/catalogue/actions/dialogs/TagsDialog.tsx',
    'backoffice/catalogue/reports/stockCheck/StockCheckPdfDialog.tsx',
  ],
  productForm: [
    'backoffice/productForm/supplier/AddSupplierBillDialog.tsx',
    'backoffice/productForm/supplier/AddSupplierDialog.tsx',
  ],
  settings: ['settings/receipt/ReceiptSettingsPanel.tsx'],
  socialChannels: ['channels/social/SocialPostSheet.tsx'],
  staff: ['backoffice/staff/users/PermissionsDialog.tsx', 'backoffice/staff/users/StaffFormDialog.tsx'],
  supplierBills: [
    'backoffice/bills/form/EditBillForm.tsx',
    'backoffice/suppliers/detail/EditPaymentForm.tsx',
  ],
  timeClock: [
    'backoffice/attendance/clock/AdvanceDialog.tsx',
    'backoffice/attendance/clock/ClockOutDialog.tsx',
    'backoffice/attendance/clock/ManualEntryDialog.tsx',
  ],
  vouchers: ['backoffice/vouchers/manage/AdjustDialog.tsx', 'backoffice/vouchers/manage/useGeneration.ts'],
}

/** Nothing is typed into these by any journey yet. */
const UNTRIED = ['channels/social/lab/WhatsAppTab.tsx', 'channels/social/shop/TrialPost.tsx']

test('no form is left out', () => {
  // A file counts as a form if it calls useForm, with or without type arguments, or renders a
  // FormDialog. Test files are passed over, and so are the folders ui and start/kit. For example,
  // settings/keypad/CustomButtonForm.tsx is looked into, but a file under ui/ is not, whatever it
  // contains.
  const forms = readdirSync(APP, { recursive: true, encoding: 'utf8' }).filter(
    file =>
      /(?<!\.test)\.tsx?$/.test(file) &&
      !/^(ui|start\/kit)\//.test(file) &&
      /\buseForm[(<]|<FormDialog\b/.test(readFileSync(join(APP, file), 'utf8')),
  )
  // Only the file names matter here. The journey names in WORKED_IN are for the reader, and
  // nothing checks that those journeys really fill in the forms.
  const known = [...Object.keys(WALKS), ...Object.values(WORKED_IN).flat(), ...UNTRIED]
  // Both sides are sorted, so order doesn't count but number does. It fails for a form that is in
  // no list, for one listed twice, and for an entry whose file was moved, renamed or deleted.
  expect(known.sort()).toEqual(forms.sort())
})

// Each form is filled in twice, and an empty result from enterRecord means that nothing differed.
test('what is typed into a form, from the top or from the bottom, is what is stored', async ({
  newDevice,
}) => {
  // Eleven forms with two rounds each make 22 entries in a single test, hence the ten minutes.
  test.setTimeout(600_000)
  const office = await newDevice()
  const { page } = office
  const other = await OtherDevice.signIn(await openShop(office))
  const data = { name: 'Asha Perera', status: 'active' }
  // The loan and day off forms choose an employee by this name, so the record has to be in the
  // shop before their turn. It is pushed from another device, which saves going through the
  // employee wizard.
  await other.push([{ entity: 'employee', action: 'create', local_id: 'asha', data }])
  // Opened before the walks because an expense can't be saved without an open register.
  await registerOf(page).open(1000)
  // The walks run in the order they are written, and that matters: the supplier form comes before
  // the supplier bill form, which has to choose a supplier. Keep such pairs in order when adding a
  // walk.
  for (const [file, walk] of Object.entries(WALKS))
    await test.step(file, async () => {
      // Each walk starts from the front page, so it doesn't depend on where the one before it
      // ended.
      await page.goto('/app/')
      await press(page, ...walk.page)
      // The soft expectation notes a difference and goes on, so one run can report several forms,
      // each under its file name. An error that is thrown, such as a button that can't be found,
      // still ends the test.
      for (const round of [1, 2] as const) expect.soft(await enterRecord(page, walk, round), file).toEqual([])
    })
})
