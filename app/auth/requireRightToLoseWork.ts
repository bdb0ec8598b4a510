import { Refusal } from '../../common/refusal'
import { isFullRole } from '../../common/staff/permissions'
import { getCurrentUserRole } from './permissions'

/** Unsent work may be the bill for the cash in a drawer: whoever stands at the till never decides that it is lost. */
export async function requireRightToLoseWork(): Promise<void> {
  if (isFullRole(await getCurrentUserRole())) return
  throw new Refusal(
    'The server does not have all work of this device yet. Connect it to the internet, let it sync and try again. If the server refuses something, ask an owner or admin to sign in here and do this.',
  )
}
