/*
 * Edits the AI provider and the API keys of the current branch. The form hook owns the values, the
 * right to save, the saving itself and its outcome; this component adds the wording and the switch
 * that reveals the keys. Typing goes through the props the hook returns for each field, and
 * submitting the form calls its `save`.
 */
import { type SubmitEvent, useState } from 'react'
import { keyField, maskApiKey, PROVIDER_NAMES, type Provider } from '../../../common/ai/aiSettings'
import { useAiSettingsForm } from '../../backoffice/productForm/useAiSettingsForm'
import { Button } from '../../ui/controls/Button'
import { Choice } from '../../ui/controls/Choice'
import { Message } from '../../ui/form/Message'
import { TextField } from '../../ui/form/TextField'

/**
 * The order here is the order of the choices on screen. `as const` keeps the values as exact
 * provider names, so they can index PROVIDER_NAMES.
 */
const BOTS = (['gemini', 'openai', 'claude'] as const).map(value => ({ value, label: PROVIDER_NAMES[value] }))

/**
 * Handed to the form hook as the message for a provider whose key is needed. Claude has no entry,
 * and its field is labelled optional.
 */
const KEY_REQUIRED = {
  openai: 'OpenAI API key is required when OpenAI is selected.',
  gemini: 'A Gemini API key is required when Gemini is selected as the AI bot.',
}

export function AiSection() {
  const form = useAiSettingsForm(provider => KEY_REQUIRED[provider])
  // One flag reveals or hides all three keys together. It lives in this component alone and starts
  // out hidden.
  const [showsKeys, setShowsKeys] = useState(false)
  const { settings, branchId } = form

  function submit(event: SubmitEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    void form.save()
  }

  // The order of the spreads matters: the overrides come last, so they replace the hook's `type`
  // and `autoComplete`. While keys are hidden, `false` is spread, which adds nothing.
  const keyInput = (provider: Provider) => ({
    ...form.keyInput(provider),
    ...(showsKeys && { type: 'text', autoComplete: 'off' }),
  })
  // Marks the key of the selected provider: with 'openai' chosen, the OpenAI label ends in "*" and
  // the Gemini label does not.
  const star = (provider: Provider) => (settings.botType === provider ? '*' : '')
  // Shows a masked form of the key held in the settings. With an empty key the result is falsy,
  // which lets the Gemini field fall back to its hint through `||`.
  const keySet = (provider: Provider) =>
    settings[keyField(provider)] && `Key set (${maskApiKey(settings[keyField(provider)])})`

  return (
    <form className="grid grid-cols-1 gap-3.5" onSubmit={submit}>
      <p className="text-muted text-sm">
        Save API keys for this branch on the server. All users on this branch share the same keys for Enhance
        photo and AI tools (each branch can have different keys). {form.whoMay}
      </p>
      <p className="text-sm">
        Current branch id: <b className="font-semibold">{branchId}</b>
      </p>
      <Choice hideLabel label="AI provider" options={BOTS} {...form.provider} />
      <TextField
        label={`Gemini API Key ${star('gemini')}`}
        help={keySet('gemini') || 'Add a key to use Gemini for photo enhancement.'}
        {...keyInput('gemini')}
      />
      <TextField
        label={`OpenAI API Key ${star('openai')}`}
        help={`Used for Scan cheque and OpenAI photo enhancement. ${keySet('openai')}`}
        {...keyInput('openai')}
      />
      <TextField label="Claude API Key (optional)" help={keySet('claude')} {...keyInput('claude')} />
      <div className="flex flex-wrap justify-end gap-2">
        <Button variant="quiet" onClick={() => setShowsKeys(!showsKeys)}>
          {showsKeys ? 'Hide keys' : 'Show keys'}
        </Button>
        <Button type="submit" disabled={!form.maySave} busy={form.isBusy}>
          {form.isBusy ? 'Saving…' : 'Save AI Settings'}
        </Button>
      </div>
      <Message isFault>{form.fault}</Message>
      <Message>
        {form.isSaved &&
          `Saved to server for this branch (branch #${branchId}). All users of this branch will use these keys.`}
      </Message>
    </form>
  )
}
