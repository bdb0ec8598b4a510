import { onAppEvent } from '../../foundation/events'
import { addApplyWork } from '../apply/applyIdle'
import type { StreamUser } from '../stream/streamKeys'
import { isSyncV3Enabled } from '../switches'
import { BranchPull } from './branchPull'

let followed: StreamUser | null = null
let pull: BranchPull | null = null
let isHeld = false

function startAnew(): void {
  pull?.stop()
  pull = followed && !isHeld ? new BranchPull(followed) : null
  pull?.wake()
}

function needPull(): BranchPull {
  if (!pull) throw new Error('This device is not syncing at the moment.')
  return pull
}

/** Stands in for the change stream while that is switched off. Both keep one position, so each goes on after the other. */
export const pullClient = {
  /** Fails with the reason when the device could not be brought up to date. */
  catchUp: async () => needPull().catchUp(),
  restartInitial: async () => needPull().restart(),
  /** The latest changes of the server do not get onto this device: what it shows grows old. */
  isStuck: (): boolean => pull?.isStuck ?? false,
  /** Pulls now instead of at the next time. Does nothing beside the change stream. */
  wake: () => pull?.wake(),
  /** While it is held nothing starts it: the local data are being replaced. */
  hold(isOn: boolean): void {
    isHeld = isOn
    startAnew()
  },
}

/** Keeps the device in step with the server while somebody works in a branch. Gives how to stop. */
export function pullBusiness(user: StreamUser): () => void {
  if (isSyncV3Enabled() || !user.business_id) return () => {}
  followed = user
  startAnew()
  const stopHearing = onAppEvent('realtimeChangesArrived', message => void pull?.hear(message))
  return () => {
    stopHearing()
    followed = null
    startAnew()
  }
}

addApplyWork(() => pull?.isBusy ?? false)
