import { authService } from '../../auth/authService'

const readScope = () =>
  [authService.user?.id, authService.user?.business_id, authService.user?.branch_id].join()

/** Gives the question whether the same person still works in the same branch as now: for answers that come late. */
export function watchScope(): () => boolean {
  const scope = readScope()
  return () => readScope() === scope
}
