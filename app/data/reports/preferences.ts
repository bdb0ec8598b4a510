import { Refusal } from '../../../common/refusal'
import { normalizeReportPreferences, type ReportPreferences } from '../../../common/reports/preferences'
import { authService } from '../../auth/authService'
import { callServer } from '../../foundation/api'
import { deviceSetting } from '../../foundation/deviceSetting'
import { getGeneralSettings, setGeneralSettings } from '../../foundation/generalSettings'
import { lsColon } from '../../foundation/slot'

const PATH = '/api/v1/reports/preferences'

type Answer = { preferences?: unknown } | null

/** The device's copy of what the server keeps for the signed-in person. */
export const reportPreferences = deviceSetting(lsColon('reportPreferences'), normalizeReportPreferences)

/** Counts the changes: an answer that was asked for before one of them is out of date. */
let changes = 0

function store(value: unknown): ReportPreferences {
  const preferences = normalizeReportPreferences(value)
  const { startupPage } = preferences
  reportPreferences.write(preferences)
  if (getGeneralSettings().startupPage !== startupPage) setGeneralSettings({ startupPage })
  return preferences
}

const readToken = () => authService.getToken().catch(() => null)

/** Takes the server's copy where it can be had. Never fails. */
export async function getReportPreferences(): Promise<ReportPreferences> {
  const [before, token] = [changes, await readToken()]
  const answer = token ? await callServer<Answer>(PATH) : undefined
  const isCurrent = token === (await readToken()) && before === changes
  return answer?.ok && answer.data?.preferences && isCurrent
    ? store(answer.data.preferences)
    : reportPreferences.read()
}

/** Here at once, then on the server. Throws a `Refusal`, and takes the change back, when it is not stored there. */
export async function updateReportPreferences(patch: Partial<ReportPreferences>): Promise<ReportPreferences> {
  const previous = reportPreferences.read()
  const next = store({ ...previous, ...patch })
  const own = ++changes
  if (!(await readToken())) return next
  const fallback = 'Failed to update report preferences'
  const answer = await callServer<Answer>(PATH, { method: 'PUT', body: patch, fallback })
  if (own === changes) store(answer.ok ? (answer.data?.preferences ?? next) : previous)
  if (!answer.ok) throw new Refusal(answer.message)
  return reportPreferences.read()
}
