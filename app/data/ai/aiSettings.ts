import { type AiSettings, normalizeAiSettings } from '../../../common/ai/aiSettings'
import { Refusal } from '../../../common/refusal'
import { useAuth } from '../../auth/session'
import { callServer, readSessionToken } from '../../foundation/api'
import { deviceSetting } from '../../foundation/deviceSetting'

const PATH = '/api/v1/ai-settings'

interface Reply {
  settings: AiSettings
  branch_id: number
}

/** No secret lies here: the server hands out masks, and uses the keys itself. */
const byBranch = deviceSetting(
  'tavro.aiSettings.byBranch',
  (stored): Record<string, unknown> => (typeof stored === 'object' ? { ...stored } : {}),
)

/** What this device last heard of the present branch. */
export function useAiSettings(): AiSettings {
  const branchId = useAuth().user?.branch_id
  return normalizeAiSettings(byBranch.use()[branchId ?? 'default'])
}

function keep({ settings, branch_id }: Reply): AiSettings {
  const record = normalizeAiSettings(settings)
  byBranch.write({ ...byBranch.read(), [branch_id]: record })
  return record
}

/** Without an answer the copy stays as it is. */
export async function fetchAiSettingsFromServer(): Promise<void> {
  if (!navigator.onLine) return
  const answer = await callServer<Reply | null>(PATH)
  if (answer.ok && answer.data?.settings) keep(answer.data)
}

/** Only what is named changes, so that a device with an old copy brings back no old key. '' removes a key. */
export async function setAiSettings(settings: Partial<AiSettings>): Promise<AiSettings> {
  if (!(await readSessionToken()))
    throw new Refusal('You must be logged in to save AI settings to the server.')
  if (!navigator.onLine)
    throw new Refusal('You are offline. Connect to the internet to save AI settings for the branch.')
  const answer = await callServer<Reply>(PATH, { method: 'PUT', body: { settings }, fallback: '' })
  if (!answer.ok) throw new Refusal(answer.message || `Save failed (${answer.status})`)
  return keep(answer.data)
}
