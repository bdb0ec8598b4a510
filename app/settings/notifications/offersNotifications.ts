/*
 * Requires the person's right first, then a device that offers push.
 */
import { isPushOffered } from '../../agent/push/support'

export const offersNotifications = ({ canEnablePush }: { canEnablePush: boolean }) =>
  canEnablePush && isPushOffered()
