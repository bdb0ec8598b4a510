import { useEffect, useState } from 'react'
import {
  type AiSettings,
  keyField,
  type PictureProvider,
  PROVIDER_NAMES,
  type Provider,
} from '../../../common/ai/aiSettings'
import { Refusal } from '../../../common/refusal'
import { usePermissions } from '../../auth/permissions'
import { useAuth } from '../../auth/session'
import { fetchAiSettingsFromServer, setAiSettings, useAiSettings } from '../../data/ai/aiSettings'
import { Button } from '../../ui/controls/Button'
import { useTask } from '../../ui/form/useTask'
import { useUnsavedWork } from '../../ui/layers/unsavedWork'

const PLACEHOLDERS: Record<Provider, string> = { openai: 'sk-…', claude: 'sk-ant-…', gemini: 'AIza…' }

interface Draft {
  branchId: number | string
  changes: Partial<AiSettings>
  isSaved?: boolean
}

/** The provider of the branch and its keys, while they are edited. Only what was changed here is sent. */
export function useAiSettingsForm(keyRequired: (provider: PictureProvider) => string) {
  const branchId = useAuth().user?.branch_id ?? 'default'
  const { isOwnerOrAdmin, hasPermission, loading } = usePermissions()
  const [draft, setDraft] = useState<Draft>({ branchId, changes: {} })
  const task = useTask()
  const { changes } = draft
  useUnsavedWork(Object.keys(changes).length > 0 && changes)
  const settings = { ...useAiSettings(), ...changes }
  const maySave = hasPermission('products', 'add') || hasPermission('products', 'edit')
  // The server answers for the branch of the session.
  useEffect(() => void fetchAiSettingsFromServer(), [branchId])

  function edit(next: Partial<AiSettings>) {
    setDraft({ branchId, changes: next })
    task.setFault('')
  }
  // A key that was typed for one branch is never saved for another.
  if (draft.branchId !== branchId) edit({})

  async function save() {
    const { botType } = settings
    if (botType !== 'claude' && !settings[keyField(botType)].trim()) throw new Refusal(keyRequired(botType))
    await setAiSettings(changes)
    setDraft(now => (now === draft ? { branchId, changes: {}, isSaved: true } : now))
  }

  function keyInput(provider: Provider) {
    const field = keyField(provider)
    const { [field]: typed = '', ...others } = changes
    return {
      type: 'password',
      // A password manager would put the password of the till here.
      autoComplete: 'new-password',
      spellCheck: false,
      inputClass: 'font-mono',
      placeholder: PLACEHOLDERS[provider],
      disabled: !isOwnerOrAdmin,
      value: typed,
      // An emptied field keeps the stored key.
      onChange: (text: string) => edit(text.trim() ? { ...others, [field]: text } : others),
      end: settings[field] && isOwnerOrAdmin && (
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

  return {
    branchId,
    settings,
    keyInput,
    provider: {
      value: settings.botType,
      disabled: !maySave,
      onChange: (botType: Provider) => edit({ ...changes, botType }),
    },
    maySave,
    /** For those who may not. */
    whoMay: !loading && !isOwnerOrAdmin && 'Only the owner or an admin can change the keys.',
    /** True when it was saved. */
    save: () => task.run(save, 'Failed to save AI settings'),
    isSaved: draft.isSaved === true && !task.fault,
    isBusy: task.isBusy,
    fault: task.fault,
  }
}
