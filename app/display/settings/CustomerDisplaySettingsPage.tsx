/*
 * Puts a short introduction above the settings panel. It holds no state of its own: the panel gets
 * the preferences and saves their changes.
 */
import { CustomerDisplaySettingsPanel } from './CustomerDisplaySettingsPanel'

export function CustomerDisplaySettingsPage() {
  return (
    <div className="grid grid-cols-1 gap-3">
      <p className="text-muted">
        Choose sale animations and greetings, how long they stay on screen, and side videos. The second screen
        opens only when another display is connected. Anyone here can add or adjust them.
      </p>
      <CustomerDisplaySettingsPanel />
    </div>
  )
}
