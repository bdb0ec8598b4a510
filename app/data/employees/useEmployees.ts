import { useLive } from '../../storage/live/useLive'
import { getLocalEmployees } from './employees'

/** Those of the branch as they are now, inactive ones too, by name. */
export const useEmployees = () => useLive(['employees'], getLocalEmployees)
