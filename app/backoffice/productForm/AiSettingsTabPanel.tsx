import { type SubmitEvent, useEffect, useState } from 'react'
import {
  type AiSettings,
  keyField,
  maskApiKey,
  PROVIDER_NAMES,
  type Provider,
} from '../../../common/ai/aiSettings'
import { Refusal } from '../../../common/refusal'
import { usePermissions } from '../../auth/permissions'
import { useAuth } from '../../auth/session'
import { fetchAiSettingsFromServer, setAiSettings, useAiSettings } from '../../data/ai/aiSettings'
import { showToast } from '../../foundation/events'
import { Button } from '../../ui/controls/Button'
import { Choice } from '../../ui/controls/Choice'
import { Message } from '../../ui/form/Message'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { LONG_NAMES } from './ai/providerNames'

const BOTS = [
  { value: 'claude', label: 'Claude AI' },
  { value: 'openai', label: 'OpenAI' },
  { value: 'gemini', label: 'Gemini' },
] as const

/** The provider of the branch and its keys. Only what was changed here is sent. */
export function AiSettingsTabPanel({ onSaved }: { onSaved?: () => void }) {
  const branchId = useAuth().user?.branch_id ?? 'default'
  const { isOwnerOrAdmin, loading } = usePermissions()
  const stored = useAiSettings()
  const [changes, setChanges] = useState<Partial<AiSettings>>({})
  const task = useTask()
  const settings = { ...stored, ...changes }
  const { botType } = settings
  useEffect(() => void fetchAiSettingsFromServer(), [])

  function edit(next: Partial<AiSettings>) {
    setChanges(next)
    task.setFault('')
  }

  async function save() {
    const name = PROVIDER_NAMES[botType]
    if (botType !== 'claude' && !settings[keyField(botType)].trim())
      throw new Refusal(`${name} API key is required when using ${name} bot.`)
    await setAiSettings(changes)
    setChanges({})
    showToast(
      `AI Settings saved to server for this branch (#${branchId}). All users of this branch will use these keys.`,
      { type: 'success', duration: 5000 },
    )
    onSaved?.()
  }

  function submit(event: SubmitEvent) {
    event.preventDefault()
    void task.run(save, 'Failed to save AI settings')
  }

  function keyInput(provider: Provider, placeholder: string) {
    const field = keyField(provider)
    const { [field]: typed = '', ...others } = changes
    const mask = maskApiKey(settings[field])
    const lack = provider === 'claude' ? 'Uses server default if empty' : '⚠ No API key set'
    return {
      type: 'password',
      // A password manager would put the password of the till here.
      autoComplete: 'new-password',
      inputClass: 'font-mono',
      placeholder,
      disabled: !isOwnerOrAdmin,
      value: typed,
      // An emptied field keeps the stored key.
      onChange: (text: string) => edit(text.trim() ? { ...others, [field]: text } : others),
      help: mask ? <span className="text-good">✓ Key set ({mask})</span> : lack,
      end: mask && isOwnerOrAdmin && (
        <Button
          variant="ghost"
          size="sm"
          className="font-sans"
          aria-label={`Remove ${PROVIDER_NAMES[provider]} key`}
          onClick={() => edit({ ...others, [field]: '' })}
        >
          Remove
        </Button>
      ),
    }
  }

  return (
    <form className="grid grid-cols-1 gap-3.5" onSubmit={submit}>
      <h3 className="font-semibold">AI Bot Configuration</h3>
      <div className="grid gap-1">
        <Choice
          label="Select AI Bot"
          options={BOTS}
          value={botType}
          onChange={botType => edit({ ...changes, botType })}
        />
        <p className="text-sm text-muted">
          Currently selected: <strong className="font-semibold text-ink">{LONG_NAMES[botType]}</strong>
        </p>
      </div>
      <TextField label="OpenAI API Key" {...keyInput('openai', 'sk-…')} />
      <TextField
        label="Claude API Key (Optional - uses server default if empty)"
        {...keyInput('claude', 'sk-ant-…')}
      />
      <TextField
        label={
          <>
            Gemini API Key <span className={botType === 'gemini' ? 'text-bad' : undefined}>*</span>
          </>
        }
        {...keyInput('gemini', 'AIza…')}
      />
      <div className="rounded-control bg-raised px-3 py-2.5 text-sm">
        <p className="font-semibold">How it works:</p>
        <ul className="list-disc pl-4 text-muted">
          <li>Keys are saved on the server for this branch (#{branchId})</li>
          <li>All users of this branch share the same keys</li>
          <li>Each branch can use its own Gemini / OpenAI / Claude keys</li>
          <li>Enhance photo uses this branch’s Gemini or OpenAI key</li>
          {!loading && !isOwnerOrAdmin && <li>Only the owner or an admin can change the keys</li>}
        </ul>
      </div>
      <Message isFault>{task.fault}</Message>
      <Button type="submit" className="justify-self-end" busy={task.isBusy}>
        Save AI Settings
      </Button>
    </form>
  )
}
