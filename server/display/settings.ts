/*
 * Serves how a business's displays look: preferences and media are read together, preferences are
 * replaced, and a theme can be previewed. Reading is open to a display with its token or to a
 * signed-in member, while writing goes by the member's session. A change is normalized and stored,
 * then announced through `tellDisplays`, and the answer is read back from the database.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { DISPLAY_PATH, type DisplayMedia } from '../../common/display/media'
import { type DisplaySettings, normalizeDisplayPrefs } from '../../common/display/prefs'
import { askedBy } from '../accounts/gate'
import type { Queries } from '../database/database'
import { limitPerMinute } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { TOO_MUCH_AT_ONCE } from '../http/jsonLimit'
import { Refusal } from '../http/refusal'
import { tellDisplays } from './notices'
import { askingBusiness, displayTokenOf, requireDisplay } from './tokens'

export const FILES_PATH = `${DISPLAY_PATH}/files/`

/** All displays of a business show each at once. */
const PREVIEWS_PER_MINUTE = 60

const prefsForm = z.object({ prefs: z.looseObject({}) })
const previewForm = z.object({ theme: z.string().max(40) })

/**
 * A business that has stored nothing has no row, so `stored` is undefined and the normalizer alone
 * decides the preferences. Stored ones pass through it again on every read.
 */
export async function readSettings(queries: Queries, businessId: number): Promise<DisplaySettings> {
  const [stored] = await queries.query('select prefs from display_settings where business_id = $1', [
    businessId,
  ])
  const media = await queries.query<DisplayMedia>(
    `select id, split_part(mime, '/', 1) as type, name, mime, sort, size_bytes, play_start as "playStart",
            play_end as "playEnd", role, $2 || file_name as url
       from display_media where business_id = $1 order by sort, id`,
    [businessId, FILES_PATH],
  )
  return { prefs: normalizeDisplayPrefs(stored?.prefs), media }
}

/** Every member may change how the displays of his business look. A display only reads it. */
export async function settingsRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground

  app.get(`${DISPLAY_PATH}/settings`, { config: { public: true } }, async request => {
    // A token settles who is asking: one that is unknown ends in a 401 and does not fall back to
    // the session.
    if (displayTokenOf(request))
      return readSettings(database, (await requireDisplay(database, request)).businessId)
    // The route is public, so the session is looked up here. `askingBusiness` takes it from the
    // request and needs it set first.
    request.session = await askedBy(ground, request)
    return readSettings(database, askingBusiness(request))
  })

  app.put(`${DISPLAY_PATH}/settings`, async request => {
    const businessId = askingBusiness(request)
    await database.query(
      'insert into display_settings values ($1, $2) on conflict (business_id) do update set prefs = $2',
      [businessId, JSON.stringify(normalizeDisplayPrefs(prefsForm.parse(request.body).prefs))],
    )
    // Told after the insert, so that a display reading again on this notice finds the new row.
    await tellDisplays(database, { type: 'settings', businessId })
    return readSettings(database, businessId)
  })

  const mayPreview = limitPerMinute(app, PREVIEWS_PER_MINUTE)
  app.post(`${DISPLAY_PATH}/preview`, async request => {
    const { theme } = previewForm.parse(request.body)
    const businessId = askingBusiness(request)
    // Counted by business, so its members share the 60 a minute. A malformed theme is rejected
    // before it counts.
    if (!mayPreview(String(businessId))) throw new Refusal(429, TOO_MUCH_AT_ONCE)
    await tellDisplays(database, { type: 'celebrate_preview', businessId, theme })
    return { success: true }
  })
}
