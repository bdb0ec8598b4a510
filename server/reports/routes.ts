/*
 * Reads and saves the report preferences of the person in the session. Saving checks the shape of
 * the fields sent and merges them into the stored row. Both routes answer through toAnswer, so
 * what is stored is normalized on its way out, not on its way in.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { normalizeReportPreferences, type ReportPreferences } from '../../common/reports/preferences'
import { requireSession } from '../accounts/gate'
import type { FormFields } from '../http/formFields'
import type { Ground } from '../http/ground'

const PATH = '/api/v1/reports/preferences'
const error = 'These report preferences cannot be read.'

/**
 * Each field may be left out, but one that is sent must have its type and size. Unknown names are
 * dropped by the parse and never stored.
 */
const patchForm = z
  .object(
    {
      startupPage: z.string({ error }).max(100, error),
      tableView: z.boolean({ error }),
      profitDivideEnabled: z.boolean({ error }),
      profitDivideParts: z.union([z.number(), z.string().max(10)], { error }),
      profitDividePercents: z.array(z.number({ error }), { error }).max(10, error),
      profitDivideLabels: z.array(z.string({ error }).max(1000, error), { error }).max(10, error),
      showStockValues: z.boolean({ error }),
    } satisfies FormFields<ReportPreferences>,
    { error },
  )
  .partial()

interface Row {
  preferences: unknown
}

/**
 * Somebody who has saved nothing has no row; undefined is then normalized into a full set.
 */
const toAnswer = (row?: Row) => ({ preferences: normalizeReportPreferences(row?.preferences) })

/** Everybody has his own, and no other. */
export async function reportRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.get(PATH, async request => {
    const [row] = await database.query<Row>(
      'select preferences from report_preferences where person_id = $1',
      [requireSession(request).person.id],
    )
    return toAnswer(row)
  })

  // With tableView stored, sending only profitDivideParts keeps both. The merge goes by top-level
  // field, so a sent list replaces the stored list whole.
  app.put(PATH, async request => {
    // Merged by the database: another device may be changing the other fields.
    const [row] = await database.query<Row>(
      `insert into report_preferences as stored (person_id, preferences) values ($1, $2)
       on conflict (person_id) do update set preferences = stored.preferences || excluded.preferences
       returning preferences`,
      [requireSession(request).person.id, JSON.stringify(patchForm.parse(request.body))],
    )
    return toAnswer(row)
  })
}
