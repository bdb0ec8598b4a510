import { leaveWork } from '../ui/layers/unsavedWork'
import { authService } from './authService'

/** Ends the session and leaves the page, so that nothing of this person stays in memory. */
export const signOutAndLeave = (leave: () => void): Promise<void> => leaveWork(() => signOut(leave))

async function signOut(leave: () => void): Promise<void> {
  // The sign-in form would come before the page is left, and lose what is typed into it.
  document.body.hidden = true
  // Last of those who hear of it: asked whether to leave a page that still prints, he may stay.
  const showAgain = (event: Event) => {
    if (event.defaultPrevented) setTimeout(() => (document.body.hidden = false))
  }
  try {
    await authService.logout()
  } finally {
    addEventListener('beforeunload', showAgain, { once: true })
    leave()
  }
}
