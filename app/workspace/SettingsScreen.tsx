import { SettingsPage } from '../settings/page/SettingsPage'
import { useAppearance } from './appearance/useAppearance'

/** A shell draws its own settings in the person's look, which only the workspace knows. */
export function SettingsScreen({ userId }: { userId: number }) {
  return <SettingsPage appearance={useAppearance(userId)} />
}
