import { showToast } from '../../../foundation/events'
import type { Workspace } from './workspace'

/** For when the workspace leaves the screen before anybody could read what it has to say. */
export function tellOutcome(workspace: Workspace): void {
  const { notice, error } = workspace.get()
  if (notice) showToast(notice, { type: 'success' })
  if (error) showToast(error, { type: 'error', duration: 12_000 })
}
