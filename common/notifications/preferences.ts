/**
 * Lists the notifications an owner can switch on or off, in titled groups, and derives the rest
 * from that one table: the type of the keys, the flat list of them and a complete record of
 * choices. This helper builds one entry and is generic so that its key keeps its literal type.
 * Choices are looked up by key, so a renamed key loses what was chosen under the old one and falls
 * back to the default. Titles, labels and descriptions can change freely without touching a
 * choice.
 */
const option = <Key extends string>(key: Key, label: string, desc: string) => ({ key, label, desc })

/** What an owner can be told of, in the order in which he chooses. */
// biome-ignore format: one to a line, as a table
export const NOTIFICATION_PREFERENCE_CATALOG = [
  { id: 'sales_bills', title: 'Sales & bills', options: [
    option('sales', 'New sales', 'When a sale is completed — bill no., amount, items, payment, customer, cashier'),
    option('edited_bills', 'Edited bills', 'When a completed bill is edited — bill no., new total, items, cashier'),
    option('exchange_tokens', 'Exchange tokens', 'When an exchange token is generated — token no., value, items, original bill'),
    option('refunds', 'Refunds', 'When a refund is made — refund no., amount, sale, reason, method'),
    option('held_bills', 'Held bills', 'When a bill is held — amount, item count, notes'),
    option('quick_items', 'Quick items', 'When a quick (non-inventory) item is added on POS — name, price, cashier'),
    option('charges', 'Charges', 'When a tax/charge is added on POS — name, amount, cashier'),
  ] },
  { id: 'register', title: 'Cash register', options: [
    option('cash_register_opened', 'Cash register opened', 'When a register / cashier session starts — register, cashier, opening cash'),
    option('cash_register_closed', 'Cash register closed', 'When a cash register is closed — sales, cash, difference, cashier'),
    option('daily_totals', 'Daily totals', '9:30 PM daily summary — sale count, total, average'),
  ] },
  { id: 'suppliers_expenses', title: 'Suppliers & expenses', options: [
    option('new_suppliers', 'New suppliers', 'When a new supplier is added — name, code, phone, email'),
    option('supplier_bills', 'Supplier bills', 'When a supplier bill is added — bill no., amount, supplier, date'),
    option('expenses', 'Expenses', 'When an expense is added — category, amount, employee/supplier, notes'),
  ] },
  { id: 'employees', title: 'Employees', options: [
    option('employee_clock', 'Employee clock in/out', 'When an employee clocks in or out — name, time, hours, earnings'),
    option('new_employees', 'New employees', 'When a new employee is added — name, code, role, phone'),
    option('employee_loans', 'Employee loans', 'When an employee loan is added — name, total, principal, installments, due date'),
    option('employee_dayoffs', 'Employee day-offs', 'When an employee day-off is added — name, type, dates, status'),
    option('salary_paid', 'Salary paid', 'When a salary payment is recorded — employee, amount, date, notes'),
  ] },
  { id: 'customers', title: 'Customers', options: [
    option('new_customers', 'New customers', 'When a new customer is added — name, code, phone, email'),
    option('credit_sales', 'Credit sales', 'When a credit sale is made — customer, amount, cashier. On by default.'),
    option('credit_payments', 'Payments received', 'When a customer payment is received — customer, amount, method. On by default.'),
  ] },
] as const

/**
 * Indexing by number twice, first the groups and then their options, gives the union of the
 * literal keys. It rests on `as const` and on the generic key of option: with a plain string
 * there, the union would widen to string and a misspelt category would compile.
 */
export type NotificationCategory = (typeof NOTIFICATION_PREFERENCE_CATALOG)[number]['options'][number]['key']
/**
 * Each key is required, so a partial choice has to go through completePreferences before it fits
 * this type.
 */
export type NotificationPreferences = Record<NotificationCategory, boolean>

/**
 * Types are gone at run time, so the keys are also collected as values, in the order of the
 * catalogue.
 */
export const NOTIFICATION_CATEGORIES = NOTIFICATION_PREFERENCE_CATALOG.flatMap(({ options }) =>
  options.map(({ key }): NotificationCategory => key),
)

/** Every category with what was chosen for it. Unasked, all are on but the sales: there are too many of them. */
export function completePreferences(
  chosen?: Partial<NotificationPreferences> | null,
): NotificationPreferences {
  // `??` lets a chosen false stand and replaces only what is missing or null. Thus { refunds:
  // false } gives false for refunds and sales and true for the others. Keys that the catalogue
  // lacks are dropped, since only its own are visited.
  const entries = NOTIFICATION_CATEGORIES.map(key => [key, chosen?.[key] ?? key !== 'sales'])
  // The pairs are inferred as arrays and not as tuples, so the result is `any` and the compiler
  // does not check it. That it is complete follows from mapping over NOTIFICATION_CATEGORIES.
  return Object.fromEntries(entries)
}
