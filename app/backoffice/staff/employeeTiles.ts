/*
 * Lists the tiles of the employee module as plain data: what each one shows, what it opens and,
 * where needed, who is offered it. Each component is wrapped in React's `lazy`, which runs its
 * import when the component is first rendered and keeps the result. `lazy` expects a module with a
 * `default` export, so each loader hands its named component on as `default`. The wrappers are
 * made once, at module level; made during a render, they would be new components each time and
 * lose their state.
 */
import { type ComponentType, lazy } from 'react'
import type { usePermissions } from '../../auth/permissions'
import type { LauncherTile } from '../../ui/page/Launcher'

/** A tile has a `Section` or a `Dialog`, whose code is fetched when it is first pressed. */
export interface EmployeeTile extends LauncherTile {
  /** Fills the page under the tile's title, with an entry of its own in the history. */
  Section?: ComponentType
  /** Of the section, where it is not the tile's title. */
  heading?: string
  /** Opens over the tiles. */
  Dialog?: ComponentType<{ onClose: () => void }>
  /** Left out: for everyone. */
  isOffered?: (rights: ReturnType<typeof usePermissions>) => boolean
}

/** In the order in which they are shown. */
export const EMPLOYEE_MODULE_TILES: EmployeeTile[] = [
  {
    id: 'employees',
    title: 'Employees',
    icon: 'employees',
    about: 'Who works in this branch, and on what terms',
    Section: lazy(async () => ({ default: (await import('./employees/EmployeesPage')).EmployeesPage })),
  },
  {
    id: 'timecards',
    title: 'Timecards',
    icon: 'timecards',
    about: 'Who is in, a day by hand, an advance',
    Section: lazy(async () => ({
      default: (await import('../attendance/TimecardsSection')).TimecardsSection,
    })),
  },
  {
    id: 'attendance',
    title: 'Attendance',
    icon: 'reports',
    about: 'Hours, overtime and pay of this month',
    Section: lazy(async () => ({ default: (await import('../attendance/AttendancePage')).AttendancePage })),
  },
  {
    id: 'manual_entry',
    title: 'Manual Entry',
    icon: 'bills',
    about: 'A day that was not clocked',
    Dialog: lazy(async () => ({
      default: (await import('../attendance/ManualAttendance')).ManualAttendance,
    })),
  },
  {
    id: 'earning_items',
    title: 'Product Earnings',
    icon: 'expenses',
    about: 'What each completed piece pays',
    Dialog: lazy(async () => ({ default: (await import('./EarningItemsDialog')).EarningItemsDialog })),
  },
  {
    id: 'advance_payments',
    title: 'Advance Payments',
    icon: 'cashRegistry',
    about: 'What was paid ahead of the salary',
    Section: lazy(async () => ({
      default: (await import('../payroll/AdvancePaymentsPage')).AdvancePaymentsPage,
    })),
  },
  {
    id: 'employee_loans',
    title: 'Employee Loans',
    icon: 'accounts',
    about: 'Loans and their monthly installments',
    Section: lazy(async () => ({
      default: (await import('../payroll/EmployeeLoansPage')).EmployeeLoansPage,
    })),
  },
  {
    id: 'day_offs',
    title: 'Day Off',
    heading: 'Day Off Management',
    icon: 'sun',
    about: 'Leave and holidays, with their approval',
    Section: lazy(async () => ({
      default: (await import('../payroll/DayOffManagementPage')).DayOffManagementPage,
    })),
  },
  {
    id: 'salary_report',
    title: 'Salary Report',
    icon: 'reports',
    about: 'Earnings, deductions and the slip',
    Section: lazy(async () => ({ default: (await import('../payroll/SalaryReportPage')).SalaryReportPage })),
  },
  {
    id: 'print_id_card',
    title: 'Print ID Card',
    icon: 'employees',
    about: 'With photo, name and QR code',
    Section: lazy(async () => ({
      default: (await import('./employees/idCard/PrintIdCardPage')).PrintIdCardPage,
    })),
  },
  {
    id: 'add_employee',
    title: 'Add Employee',
    icon: 'staff',
    about: 'Profile, pay and access, step by step',
    // The only tile that names a condition. It is a function of the rights, so the list can stay a
    // constant while the answer follows whoever is signed in. A `Dialog` is given just `onClose`,
    // so `EmployeeFormWizard` opens from here without an employee and asks for a new one step by
    // step.
    isOffered: ({ may }) => may('employees', 'create'),
    Dialog: lazy(async () => ({
      default: (await import('./employees/form/EmployeeFormWizard')).EmployeeFormWizard,
    })),
  },
  {
    id: 'scan_id',
    title: 'Scan ID',
    icon: 'scanId',
    about: 'Clock in and out with an ID card',
    Dialog: lazy(async () => ({
      default: (await import('../attendance/EmployeeIdScanCamera')).EmployeeIdScanCamera,
    })),
  },
]
