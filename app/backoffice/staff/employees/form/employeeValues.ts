/*
 * Turns a stored employee record into form values and back into fields to store. valuesOf fills
 * the form; newEmployeeOf writes a full record from it, while changesOf writes just the groups
 * that differ from the opened form. Pay runs through deriveFormPayRates in both directions, which
 * is how a derived rate can be told from a typed one. The stored fields are built in groups, so
 * that values which depend on each other are written together.
 */
import { sumOf } from '../../../../../common/money'
import { allowancesOf, incrementsOf } from '../../../../../common/payroll/payTerms'
import { roundToCents } from '../../../../../common/payroll/rounding'
import {
  hourlyRateFromSalary,
  normalizeWorkDaySettings,
  overtimeRateFromHourly,
} from '../../../../../common/payroll/workDay'
import type { EmployeeFields } from '../../../../../common/records/fields/employees'
import { generateEmployeeQrCode, hasCard } from '../../../../../common/staff/cardCodes'
import { DEFAULT_POS_MAX_DISCOUNT_PERCENT, isYes } from '../../../../../common/staff/employees'
import { readNumber } from '../../../../../common/text/numbers'
import type { TypedWorkDay } from '../../WorkDayFieldset'

/**
 * Follows what valuesOf returns, so a new form value is added there. It reaches the record only if
 * groupsOf, or a helper it calls, writes it too.
 */
export type EmployeeFormValues = ReturnType<typeof valuesOf>

export const sumOfAmounts = (list: readonly { amount: number }[]) =>
  roundToCents(sumOf(list, one => one.amount))

/** Of a new employee when nothing is stored. */
export function valuesOf(stored: EmployeeFields = {}, isActive = true) {
  const workDay: TypedWorkDay = normalizeWorkDaySettings(stored)
  // Most fallbacks use ||, so an empty string also passes on to the older or second field. The
  // discount limit uses ??, because a stored 0 is a real limit. The PIN starts empty and is in no
  // group, so neither newEmployeeOf nor changesOf carries it.
  return {
    name: stored.name || stored.full_name || '',
    phone_number_1: stored.phone_number_1 || stored.phone || '',
    phone_number_2: stored.phone_number_2 || '',
    gender: stored.gender || null,
    isActive,
    position: stored.position || '',
    department: stored.department || '',
    workDay,
    ...payValuesOf(stored, workDay),
    allowances: allowancesOf(stored),
    epf_etf_enabled: isYes(stored.epf_etf_enabled),
    epf_number: stored.epf_number || '',
    pay_for_products: isYes(stored.pay_for_products),
    enable_working_place: isYes(stored.enable_working_place),
    is_employees_admin: isYes(stored.is_employees_admin),
    is_pos_cashier: isYes(stored.is_pos_cashier),
    is_cashier_admin: isYes(stored.is_cashier_admin),
    pos_allow_refund: isYes(stored.pos_allow_refund),
    pos_allow_exchange: isYes(stored.pos_allow_exchange),
    pos_allow_add_stock: isYes(stored.pos_allow_add_stock),
    pos_allow_discount: isYes(stored.pos_allow_discount),
    pos_max_discount_percent: readNumber(stored.pos_max_discount_percent ?? DEFAULT_POS_MAX_DISCOUNT_PERCENT),
    linked_user_id: readNumber(stored.linked_user_id),
    pin: '',
    qr_code: (hasCard({ ...stored }) && stored.qr_code) || generateEmployeeQrCode(),
    employee_photo: stored.employee_photo || stored.photo_url || null,
    nic_front: stored.nic_front || null,
    nic_back: stored.nic_back || null,
  }
}

/**
 * Splits stored pay into the initial pay and the increments, and empties the rates that merely
 * follow from them.
 */
function payValuesOf(stored: EmployeeFields, workDay: TypedWorkDay) {
  const increments = incrementsOf(stored)
  const raised = sumOfAmounts(increments)
  const [basic, initial, salary] = [stored.basic_pay, stored.initial_basic_pay, stored.salary].map(readNumber)
  // A stored basic pay already includes the increments; the other two fields are taken as pay
  // before them, so the increments are added.
  const basicPay = basic || (initial || salary || 0) + raised
  // With 25,200 stored, a rise of 1,200 and no initial pay, this gives 24,000. Without increments
  // the stored initial pay is passed over in favour of the basic pay. A result of 0 becomes null,
  // which leaves the field empty.
  const initialPay = (increments.length > 0 && initial) || roundToCents(basicPay - raised) || null
  const terms = { workDay, increments, initialPay, leave_per_month: readNumber(stored.leave_per_month) }
  // A rate that only followed from the salary is loaded empty, so that it goes on following it.
  const typed = (rate: number | null, derived: number) => (rate && rate !== derived ? rate : null)
  // At a salary that gives 100, a stored 100 loads as null and a stored 90 stays. A stored 0
  // counts as not typed.
  const rate = typed(
    readNumber(stored.rate ?? stored.hourly_rate),
    deriveFormPayRates({ ...terms, rate: null }).rate,
  )
  // Comes after the rate, since OT is derived from a typed rate where there is one: beside a typed
  // 90, a stored 135 is derived, but 150 was typed.
  const ot_rate = typed(readNumber(stored.ot_rate), deriveFormPayRates({ ...terms, rate }).otRate)
  return { increments, initialPay, leave_per_month: terms.leave_per_month, rate, ot_rate }
}

interface PayTerms {
  workDay: TypedWorkDay
  increments: readonly { amount: number }[]
  /**
   * Null means that nothing is typed, here and in the two fields below.
   */
  initialPay: number | null
  leave_per_month: number | null
  rate: number | null
}

/** The monthly salary, and the rates that count where none is typed. */
export function deriveFormPayRates({
  workDay,
  increments,
  initialPay,
  leave_per_month,
  rate: typed,
}: PayTerms) {
  const salary = roundToCents((initialPay ?? 0) + sumOfAmounts(increments))
  // The typed rate plays no part in this one, so callers can show or compare the derived rate and
  // choose between the two themselves. Leave left empty counts as 0 days.
  const rate = hourlyRateFromSalary(salary, leave_per_month ?? 0, Number(workDay.regular_work_hours))
  // Without a salary the OT rate is 0 even when an hourly rate is typed: a rate of 500 alone gives
  // 0, not 750.
  return { salary, rate, otRate: salary > 0 ? overtimeRateFromHourly(typed ?? rate) : 0 }
}

/**
 * A cashier admin who is no cashier needs no PIN by this rule, as accessOf drops that right
 * without the cashier one.
 */
export const needsPin = (values: EmployeeFormValues) => values.is_pos_cashier || values.is_employees_admin

const flag = (isOn: boolean) => (isOn ? 1 : 0)
/**
 * Blank text is stored as null, so clearing a field empties it in the record.
 */
const text = (typed: string) => typed.trim() || null

/** The fields of the record, in groups that only make sense together. */
function groupsOf(values: EmployeeFormValues): EmployeeFields[] {
  const name = values.name.trim()
  // changesOf compares groups by position, so the number and order of groups must not depend on
  // the values. Fields that hold the same thing under two names share a group; split up, they
  // could be written apart and disagree.
  return [
    { name, full_name: name },
    { phone_number_1: text(values.phone_number_1), phone: text(values.phone_number_1) },
    { phone_number_2: text(values.phone_number_2) },
    { gender: values.gender },
    { status: values.isActive ? 'active' : 'inactive' },
    { position: text(values.position) },
    { department: text(values.department) },
    payOf(values),
    { allowances: values.allowances.map(({ name, amount }) => ({ name: name || 'Allowance', amount })) },
    {
      epf_etf_enabled: flag(values.epf_etf_enabled),
      epf_number: values.epf_etf_enabled ? text(values.epf_number) : null,
    },
    { pay_for_products: flag(values.pay_for_products) },
    { enable_working_place: flag(values.enable_working_place) },
    accessOf(values),
    { qr_code: values.qr_code },
    { employee_photo: values.employee_photo, photo_url: values.employee_photo },
    { nic_front: values.nic_front },
    { nic_back: values.nic_back },
  ]
}

function payOf(values: EmployeeFormValues): EmployeeFields {
  const { salary, ...derived } = deriveFormPayRates(values)
  // Only null falls back to the derived rate; a typed 0 stays 0.
  const rate = values.rate ?? derived.rate
  const workDay = normalizeWorkDaySettings(values.workDay)
  // The work day is spread first so that its two switches can be overwritten as 1 or 0. Pay is
  // hourly only with a rate and no salary: 0 and 500 give 'hourly', while 0 and 0 give 'monthly'.
  return {
    ...workDay,
    break_enabled: flag(workDay.break_enabled),
    ot_enabled: flag(workDay.ot_enabled),
    pay_type: salary <= 0 && rate > 0 ? 'hourly' : 'monthly',
    salary,
    basic_pay: salary || null,
    initial_basic_pay: values.initialPay || null,
    increments: values.increments,
    leave_per_month: values.leave_per_month || null,
    rate,
    hourly_rate: rate,
    ot_rate: values.ot_rate ?? derived.otRate,
  }
}

function accessOf(values: EmployeeFormValues): EmployeeFields {
  const isCashier = values.is_pos_cashier
  // A right needs the cashier role first; then being cashier admin grants it, or its own tick
  // does. Called with false, it leaves just the cashier admin tick to decide.
  const right = (isGiven: boolean) => flag(isCashier && (values.is_cashier_admin || isGiven))
  // Without the cashier role the typed limit is dropped and the default is stored. For a cashier 0
  // stays 0, and 120 is cut to 100.
  const limit = isCashier ? values.pos_max_discount_percent : null
  return {
    is_employees_admin: flag(values.is_employees_admin),
    is_pos_cashier: flag(isCashier),
    linked_user_id: isCashier ? values.linked_user_id : null,
    is_cashier_admin: right(false),
    pos_allow_refund: right(values.pos_allow_refund),
    pos_allow_exchange: right(values.pos_allow_exchange),
    pos_allow_add_stock: right(values.pos_allow_add_stock),
    pos_allow_discount: right(values.pos_allow_discount),
    pos_max_discount_percent: Math.min(100, limit ?? DEFAULT_POS_MAX_DISCOUNT_PERCENT),
  }
}

/**
 * The trimmed name also serves as employee id and code. changesOf does not write these two, so
 * renaming somebody later leaves them as they were.
 */
export function newEmployeeOf(values: EmployeeFormValues): EmployeeFields {
  const code = values.name.trim()
  return Object.assign({ employee_id: code, employee_code: code }, ...groupsOf(values))
}

/** Only the groups that were touched: a new phone number undoes no rise that another device has given meanwhile. */
export function changesOf(stored: EmployeeFields, opened: EmployeeFormValues, values: EmployeeFormValues) {
  // The opened values pass through the same conversion as the new ones. Comparing with the stored
  // record instead would take mere tidying, such as null for a blank, for an edit.
  const before = groupsOf(opened)
  // One case goes beyond the touched groups: a record without any rate gets its whole pay group as
  // soon as a rate can be derived from the salary. Otherwise the last argument is false, which
  // Object.assign ignores.
  const changes: EmployeeFields = Object.assign(
    {},
    ...groupsOf(values).filter((group, at) => JSON.stringify(group) !== JSON.stringify(before[at])),
    !stored.rate && !stored.hourly_rate && deriveFormPayRates(values).rate > 0 && payOf(values),
  )
  return changes
}
