/*
 * Starts the Facebook sign-in by asking the server for an address and sending the browser there,
 * with the label and look set by whether the shop is connected.
 */
import type { MetaStatus } from '../../../../common/social/answers'
import { Button } from '../../../ui/controls/Button'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { startMetaOAuth } from '../metaService'

/** Leaves the application; the server's sign-in leads back to it. */
export function SignInButton({
  businessId,
  status,
  isQuiet,
}: {
  businessId: number
  status?: MetaStatus
  isQuiet?: boolean
}) {
  const opening = useTask()
  const label = status?.connected ? 'Change Facebook login' : 'Sign in with Facebook'
  // The address is awaited first, so a failed request leaves the user on this page with the fault
  // under the button.
  const signIn = async () => location.assign(await startMetaOAuth(businessId))
  // Disabled only when platform_configured is exactly false; a status that has not arrived leaves
  // the button usable.
  return (
    <>
      <Button
        variant={status?.connected || isQuiet ? 'quiet' : 'primary'}
        busy={opening.isBusy}
        disabled={status?.platform_configured === false}
        onClick={() => opening.run(signIn, 'Could not start Meta login')}
      >
        {opening.isBusy ? 'Opening Facebook…' : label}
      </Button>
      <Message isFault>{opening.fault}</Message>
    </>
  )
}
