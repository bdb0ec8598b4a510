/*
 * Shows the startup page and report preferences, which are stored together and saved as soon as
 * they are changed. Both sections read the same store and write through the same update function,
 * so a change to the report options in one can appear in the other. Saving progress and faults are
 * tracked by each section's own hook call and drawn beneath its fields.
 */
import { useEffect } from 'react'
import {
  getReportPreferences,
  reportPreferences,
  updateReportPreferences,
} from '../../data/reports/preferences'
import { MAIN_TABS } from '../../foundation/generalSettings'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { PageIcon } from '../../ui/page/icons/PageIcon'
import { useInstantSettings } from '../useInstantSettings'
import { ReportOptionsFields } from './ReportOptionsFields'

// What each person chooses for himself, on all of his devices.

function usePreferences() {
  // Requests the preferences once per mount. `void` drops the promise, because React takes
  // whatever an effect returns for a cleanup function.
  useEffect(() => void getReportPreferences(), [])
  // Takes the current values, the function that saves a change and the text for a failed save.
  // Subscribing through `use()` redraws the section when the stored preferences change.
  return useInstantSettings(
    reportPreferences.use(),
    updateReportPreferences,
    'Failed to save report settings',
  )
}

export function StartupPageSection() {
  // What is left after taking out `values` and `change` goes to Outcome as it is, so the hook's
  // remaining fields must include `fault` and `isSaving`.
  const { values, change, ...saving } = usePreferences()
  // The report options appear here just while 'reports' is the startup page, with the same fields
  // as in ReportsSection. The icon name follows the tab's id, except that 'productsView' uses the
  // 'products' icon.
  return (
    <div className="grid grid-cols-1 gap-3.5">
      <fieldset className="grid min-w-0 gap-2.5">
        <legend className="font-semibold">Startup page</legend>
        <p className="text-muted text-sm">Page that opens when you launch the app (this device).</p>
        <div className="grid grid-cols-2 gap-2 sm:grid-cols-4">
          {MAIN_TABS.map(({ id, label }) => (
            <Button
              key={id}
              size="lg"
              variant={id === values.startupPage ? 'accent-soft' : 'quiet'}
              aria-pressed={id === values.startupPage}
              onClick={() => change({ startupPage: id })}
            >
              <PageIcon name={id === 'productsView' ? 'products' : id} size={20} />
              {label}
            </Button>
          ))}
        </div>
        <p className="text-muted text-sm">Saved to your account (syncs after re-login).</p>
      </fieldset>
      {values.startupPage === 'reports' && (
        <>
          <h3 className="border-t border-line pt-3.5 font-semibold">Reports options</h3>
          <ReportOptionsFields prefs={values} onChange={change} />
        </>
      )}
      <Outcome {...saving} />
    </div>
  )
}

export function ReportsSection() {
  // The report fields can send a patch per keystroke, and each goes straight to `change`; there is
  // no save button.
  const { values, change, ...saving } = usePreferences()
  return (
    <div className="grid grid-cols-1 gap-3.5">
      <p className="text-muted text-sm">Saved to your user account — applies after re-login on any device.</p>
      <ReportOptionsFields prefs={values} onChange={change} />
      <Outcome {...saving} />
    </div>
  )
}

/** Keeps its line, so that nothing jumps at every keystroke. */
function Outcome({ fault, isSaving }: { fault: string; isSaving: boolean }) {
  // A fault takes precedence over the saving note and replaces the fixed line.
  if (fault) return <Message isFault>{fault}</Message>
  // The height is fixed, and React draws nothing for `false`, so the line is there whether or not
  // a save is running. The negative margin takes back part of the grid's gap around the mostly
  // empty line.
  return <p className="-my-2 h-5 text-right text-muted text-sm">{isSaving && 'Saving…'}</p>
}
