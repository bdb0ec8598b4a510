import { formatRegisterTime } from '../../../common/register/registerReport'
import type { RegisterSession } from '../../data/registers/session'

/** Tells an open drawer from the others of its branch. */
export const describeDrawer = ({ opened_at, employee_name }: RegisterSession) =>
  [`Since ${formatRegisterTime(opened_at)}`, employee_name].filter(Boolean).join(' · ')
