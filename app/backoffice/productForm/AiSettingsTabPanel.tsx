/*
 * Shows the form in which a branch picks its AI bot and enters the API keys for the three
 * providers. State, permission, busy flag and fault live in useAiSettingsForm; this panel adds the
 * wording, the help lines and what follows a save. A submit runs the hook's save first, and the
 * toast and the caller's onSaved come only when that succeeds.
 */
import type { SubmitEvent } from 'react'
import { keyField, maskApiKey, PROVIDER_NAMES, type Provider } from '../../../common/ai/aiSettings'
import { showToast } from '../../foundation/events'
import { Button } from '../../ui/controls/Button'
import { Choice } from '../../ui/controls/Choice'
import { Message } from '../../ui/form/Message'
import { TextField } from '../../ui/form/TextField'
import { LONG_NAMES } from './ai/providerNames'
import { useAiSettingsForm } from './useAiSettingsForm'

const BOTS = [
  { value: 'claude', label: 'Claude AI' },
  { value: 'openai', label: 'OpenAI' },
  { value: 'gemini', label: 'Gemini' },
] as const

/**
 * Given to the hook as the wording for a missing key, so the text stays with the panel while the
 * hook decides when it applies.
 */
const keyRequired = (provider: Provider) =>
  `${PROVIDER_NAMES[provider]} API key is required when using ${PROVIDER_NAMES[provider]} bot.`

export function AiSettingsTabPanel({ onSaved }: { onSaved?: () => void }) {
  const form = useAiSettingsForm(keyRequired)
  const { branchId, settings } = form
  const { botType } = settings

  // The browser's own submit would reload the page, so it is stopped before anything is awaited.
  async function submit(event: SubmitEvent) {
    event.preventDefault()
    // A falsy result ends here: no toast is shown, onSaved is not called and the panel stays as it
    // is.
    if (!(await form.save())) return
    showToast(
      `AI Settings saved to server for this branch (#${branchId}). All users of this branch will use these keys.`,
      { type: 'success', duration: 5000 },
    )
    // Comes last, since the caller may close the panel in answer, as the photo extraction panel
    // does.
    onSaved?.()
  }

  // Takes the field props from the hook and puts its own help line over them, so help has to come
  // after the spread. A stored key is shown through its mask. Without one, Claude is told apart
  // because it can work on the server default, while the other two warn that no key is set.
  function keyInput(provider: Provider) {
    const mask = maskApiKey(settings[keyField(provider)])
    const lack = provider === 'claude' ? 'Uses server default if empty' : '⚠ No API key set'
    return {
      ...form.keyInput(provider),
      help: mask ? <span className="text-good">✓ Key set ({mask})</span> : lack,
    }
  }

  // The star at the Gemini label is always there, but turns to the fault colour only while Gemini
  // is the chosen bot. Saving is disabled unless the hook allows it.
  return (
    <form className="grid grid-cols-1 gap-3.5" onSubmit={submit}>
      <h3 className="font-semibold">AI Bot Configuration</h3>
      <div className="grid gap-1">
        <Choice label="Select AI Bot" options={BOTS} {...form.provider} />
        <p className="text-sm text-muted">
          Currently selected: <strong className="font-semibold text-ink">{LONG_NAMES[botType]}</strong>
        </p>
      </div>
      <TextField label="OpenAI API Key" {...keyInput('openai')} />
      <TextField label="Claude API Key (Optional - uses server default if empty)" {...keyInput('claude')} />
      <TextField
        label={
          <>
            Gemini API Key <span className={botType === 'gemini' ? 'text-bad' : undefined}>*</span>
          </>
        }
        {...keyInput('gemini')}
      />
      <div className="rounded-control bg-raised px-3 py-2.5 text-sm">
        <p className="font-semibold">How it works:</p>
        <ul className="list-disc pl-4 text-muted">
          <li>Keys are saved on the server for this branch (#{branchId})</li>
          <li>All users of this branch share the same keys</li>
          <li>Each branch can use its own Gemini / OpenAI / Claude keys</li>
          <li>Enhance photo uses this branch’s Gemini or OpenAI key</li>
          {form.whoMay && <li>{form.whoMay}</li>}
        </ul>
      </div>
      <Message isFault>{form.fault}</Message>
      <Button type="submit" className="justify-self-end" disabled={!form.maySave} busy={form.isBusy}>
        Save AI Settings
      </Button>
    </form>
  )
}
