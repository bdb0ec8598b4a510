/*
 * Plays the owner's recalculation of attendance from preview to save, against a real server and
 * pushed timecards. The cards are chosen so that each is paid, skipped or outside the selection
 * for one reason. Previews that no longer fit the data are then sent on purpose, to see them
 * refused.
 */
import { expect, test } from 'vitest'
import { hire } from '../accounts/testing'
import { pushingShop } from '../sync/push/testing'
import { unique } from '../testing'

test('the owner saves exactly the recalculation that he has seen, once', async () => {
  const { owner, server, push, place, stored } = await pushingShop()
  const create = async (entity: string, data: Record<string, unknown>) => {
    const local_id = unique(entity)
    return (await push([{ entity, action: 'create', local_id, data }])).new_ids[local_id] as number
  }
  const terms = { name: 'Asha', rate: 100, ot_rate: 150, break_hours: 1, epf_etf_enabled: 1 }
  const [asha, other] = [await create('employees', terms), await create('employees', terms)]
  // Every card starts with the same made-up pay, 10 + 1 = 11, so a balance other than 11 shows
  // that a card was paid anew. `fields` come last and override.
  const work = (work_date: string, fields: object = {}) =>
    create('timecards', {
      ...{ employee_id: asha, work_date, status: 'clocked_out', regular_pay: 10, ot_pay: 1, balance: 11 },
      ...{ clock_in: `${work_date} 08:00`, clock_out: `${work_date} 18:00`, ...fields },
    })
  const kept = { advance: 100, notes: 'Stock count', product_items: [{ quantity: 3, rate: 25.5 }] }
  // The card carries its own 4 regular hours. The save below must bring 8, as the pay follows the
  // present terms.
  await work('2026-03-01', { ...kept, payroll_settings: { regular_work_hours: 4 } })
  // Lies on the last day of the range but has no end, so it is selected and then skipped.
  await work('2026-03-31', { status: 'clocked_in', clock_out: null })
  await work('2026-04-01')
  await work('2026-03-02', { employee_id: other })

  const march = {
    ...place,
    employee_ids: [asha],
    period: 'range',
    start_date: '2026-03-01',
    end_date: '2026-03-31',
  }
  const ask = (action: string, more = {}, by = owner) =>
    by.call('POST', `/api/v1/employees/attendance/bulk-edit/${action}`, { ...march, ...more })
  const admin = await hire(server, place.business_id, place.branch_id, 'admin')
  for (const action of ['preview', 'recalculate', 'records'])
    expect((await ask(action, {}, admin)).status).toBe(403)
  // This end lies before the start on 1 March.
  expect((await ask('preview', { end_date: '2026-02-28' })).status).toBe(422)
  // The dates are still sent but do not count for 'all': the cards of 1 March and 1 April are
  // payable, the open one is not.
  expect((await ask('preview', { period: 'all' })).body.record_count).toBe(2)
  // Lists what is selected, so the open card of 31 March is among the two.
  expect((await ask('records')).body.updated_records).toHaveLength(2)

  const stale = (await ask('preview')).body
  // No card changes here. The employee's new overtime rate alone must make the earlier preview
  // stale.
  await push([{ entity: 'employees', action: 'update', entity_id: asha, data: { ot_rate: 200 } }])
  expect((await ask('recalculate', stale)).status).toBe(409)

  // 800 + 200 + 76.50 for pieces - 100 advance - 80 EPF
  const after = { regular_pay: 800, ot_pay: 200, balance: 896.5 }
  // From 08:00 to 18:00 less 1 hour of break is 9 hours: 8 at 100 and 1 of overtime at 200.
  const preview = (await ask('preview')).body
  expect(preview).toMatchObject({ record_count: 1, employee_count: 1, skipped_count: 1, after })
  expect(preview.before).toEqual({ regular_pay: 10, ot_pay: 1, balance: 11 })
  expect((await ask('recalculate', preview)).body).toMatchObject({
    after,
    updated_records: [{ ...place, ...kept, ...after, payroll_settings: { regular_work_hours: 8 } }],
  })
  // The first save changed the card, so the same token no longer fits.
  expect((await ask('recalculate', preview)).status).toBe(409)
  const again = await server.app.inject({
    method: 'POST',
    url: '/api/v1/employees/attendance/bulk-edit/recalculate',
    headers: { authorization: `Bearer ${owner.token}` },
    payload: { ...march, ...(await ask('preview')).body },
  })
  // In pieces: years of attendance are too long for one.
  expect([again.statusCode, again.headers['content-length']]).toEqual([200, undefined])
  // Only the first card was paid anew. The open one, the one in April and the other employee's
  // keep their 11.
  expect((await stored('timecards')).map(card => card.balance)).toEqual([896.5, 11, 11, 11])
})
