/*
 * Ties displays to tills in three ways: by a code that the till fetches, by a till choosing a
 * waiting display, or by a display choosing a till that has made itself discoverable. In the
 * second way the display registers, then keeps asking until a till has connected it. In the third
 * the till registers first and the display gets its token in the answer to its choice. Both lists
 * show only what shares the asker's network, under random listed ids that are of no use for
 * working out a token.
 */
import { randomBytes } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { DISPLAY_PATH } from '../../common/display/media'
import { requireSession } from '../accounts/gate'
import { digestOf } from '../accounts/sessions'
import type { Queries } from '../database/database'
import { limitAddresses } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { tellDisplays } from './notices'
import { shopNetworkOf } from './shopNetwork'
import { askingTill, bindToken, forgetDisplays, storeLinkCode, type Till } from './tokens'

const OPEN = { config: { public: true } }
/** A display asks every two seconds. One that has stopped is gone, and connecting it would only seem to work. */
const IS_WAITING = `not is_assigned and seen_at > now() - interval '15 seconds'`
/**
 * Counted from asked_at, which only a press at the till renews. What a till sends by itself does
 * not prolong it.
 */
const IS_DISCOVERABLE = `asked_at > now() - interval '2 minutes'`

/**
 * A name of more than 200 characters is dropped for an empty one, not cut. Without "auto" the
 * request counts as a press by hand.
 */
const announcement = z.object({
  device_name: z.string().trim().max(200).catch(''),
  auto: z.boolean().catch(false),
})
/**
 * The same field carries two different things: the display's own secret in check-assignment, and
 * the public listed id in connect.
 */
const pairing = z.object({ pairing_id: z.string().catch('') })
const looking = z.object({ looking_id: z.string() })

const newSecret = () => randomBytes(32).toString('base64url')

/** Follows from what only the waiting display knows, so it can be told again without ever being stored. */
const tokenFor = (pairingId: string) => digestOf(`display ${pairingId}`).toString('base64url')

/**
 * Only the digest is passed on for binding. The token itself exists just in the answer.
 */
async function issueToken(queries: Queries, till: Till): Promise<{ token: string }> {
  const token = newSecret()
  await bindToken(queries, digestOf(token), till)
  return { token }
}

/** Displays and tills find each other only behind one public address, and only when somebody at the till agrees. */
export async function pairingRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  const mayRegister = limitAddresses(app, 60)

  app.post(`${DISPLAY_PATH}/token`, async request => {
    const code = newSecret()
    await storeLinkCode(database, code, askingTill(request))
    return { token: code }
  })

  app.post(`${DISPLAY_PATH}/disconnect`, async request => {
    const till = askingTill(request)
    // The notice goes out at the commit, after the displays are forgotten. A socket looks its
    // token up as soon as it hears it; told any earlier, it could still find the token and stay
    // open until a later ping.
    await database.transaction(async tx => {
      await forgetDisplays(tx, till)
      await tellDisplays(tx, { type: 'unpaired', ...till })
    })
    return { success: true }
  })

  app.post(`${DISPLAY_PATH}/register-waiting`, OPEN, async request => {
    const { device_name } = announcement.parse(request.body)
    if (!mayRegister(request)) throw new Refusal(429, 'Too many tries. Please wait a minute.')
    const pairingId = newSecret()
    // The secret leads to the token and the token to the stored digest, never the other way round.
    // The listed id is drawn separately, since everybody on the network may see it. Rows silent
    // for two minutes are cleared along the way.
    await database.query(
      `with forgotten as (delete from waiting_displays where seen_at < now() - interval '2 minutes')
       insert into waiting_displays (token_digest, listed_id, network, device_name) values ($1, $2, $3, $4)`,
      [digestOf(tokenFor(pairingId)), newSecret(), shopNetworkOf(request), device_name],
    )
    return { pairing_id: pairingId }
  })

  // Each question from an unassigned display renews seen_at and its network, which keeps it on the
  // right list. Once assigned, seen_at stands still at the moment of connecting: a display
  // connected at 12:00:00 can fetch its token until 12:02:00 and is refused after that.
  app.get(`${DISPLAY_PATH}/check-assignment`, OPEN, async request => {
    const token = tokenFor(pairing.parse(request.query).pairing_id)
    // An answer may be lost: the token is told for two minutes.
    const [display] = await database.query<{ is_assigned: boolean }>(
      `update waiting_displays set network = $2, seen_at = case when is_assigned then seen_at else now() end
        where token_digest = $1 and seen_at > now() - interval '2 minutes' returning is_assigned`,
      [digestOf(token), shopNetworkOf(request)],
    )
    if (!display) throw new Refusal(404, 'This display is no longer waiting.')
    return display.is_assigned ? { assigned: true, token } : { assigned: false }
  })

  // A row outlives its listing: a display silent for 20 seconds is no longer shown, but appears
  // again once it asks. Sorting by the random id keeps the order steady between two looks.
  app.get(`${DISPLAY_PATH}/waiting-displays`, OPEN, async request => ({
    displays: await database.query(
      `select listed_id as pairing_id, device_name from waiting_displays
        where network = $1 and ${IS_WAITING} order by listed_id limit 50`,
      [shopNetworkOf(request)],
    ),
  }))

  app.post(`${DISPLAY_PATH}/connect`, async request => {
    const till = askingTill(request)
    const { pairing_id } = pairing.parse(request.body)
    await database.transaction(async tx => {
      // Checking and claiming are one update. If two tills choose the same display at once, the
      // second waits for the row, then finds it assigned and gets the refusal. The fresh seen_at
      // starts the two minutes in which the display can collect its token.
      const [display] = await tx.query<{ token_digest: Buffer }>(
        `update waiting_displays set is_assigned = true, seen_at = now()
          where listed_id = $1 and network = $2 and ${IS_WAITING} returning token_digest`,
        [pairing_id, shopNetworkOf(request)],
      )
      if (!display) throw new Refusal(404, 'This display is no longer waiting. Tap "Wait to be found" on it.')
      // The till never sees the token, only its digest is bound. If binding fails, the claim is
      // undone with it and the display goes on waiting.
      await bindToken(tx, display.token_digest, till)
    })
    return { success: true }
  })

  app.post(`${DISPLAY_PATH}/register-looking`, async request => {
    const { businessId, deviceId } = askingTill(request)
    const { device_name, auto } = announcement.parse(request.body)
    const { full_name, username } = requireSession(request).person
    // The order matches $1 to $5 in both statements, and the press by hand adds a new listed id as
    // $6, so an id shown before it stops working. That statement also clears the business's
    // expired listings, but leaves out this till's row, which it is about to write itself.
    const values = [businessId, deviceId, shopNetworkOf(request), full_name || username, device_name]
    // Strangers share the addresses of mobile lines, so what a till says by itself only keeps a listing true.
    if (auto)
      await database.query(
        `update discoverable_tills set network = $3, user_name = $4, device_name = $5
          where business_id = $1 and device_id = $2`,
        values,
      )
    else
      await database.query(
        `with forgotten as (
           delete from discoverable_tills where business_id = $1 and device_id <> $2 and not ${IS_DISCOVERABLE})
         insert into discoverable_tills (business_id, device_id, network, user_name, device_name, listed_id)
         values ($1, $2, $3, $4, $5, $6)
         on conflict (business_id, device_id)
         do update set network = $3, user_name = $4, device_name = $5, listed_id = $6, asked_at = now()`,
        [...values, newSecret()],
      )
    return { success: true }
  })

  // Only the listed id, the user's name and the device's name go out; which business and device
  // stand behind them stays here. The till that asked first comes first.
  app.get(`${DISPLAY_PATH}/looking-pos`, OPEN, async request => ({
    pos_list: await database.query(
      `select listed_id as looking_id, user_name, device_name from discoverable_tills
        where network = $1 and ${IS_DISCOVERABLE} order by asked_at limit 50`,
      [shopNetworkOf(request)],
    ),
  }))

  app.post(`${DISPLAY_PATH}/connect-to-pos`, OPEN, async request => {
    const { looking_id } = looking.parse(request.body)
    // Taking the listing away and binding the token succeed or fail together, so a failed binding
    // leaves the till discoverable. Of two displays choosing at once, one gets the deleted row and
    // the other the refusal.
    return database.transaction(async tx => {
      // One press at the till lets one display in.
      const [till] = await tx.query<Till>(
        `delete from discoverable_tills where listed_id = $1 and network = $2 and ${IS_DISCOVERABLE}
         returning business_id as "businessId", device_id as "deviceId"`,
        [looking_id, shopNetworkOf(request)],
      )
      if (!till)
        throw new Refusal(404, 'This POS is no longer discoverable. Press "Make discoverable" on it.')
      // Here the asking display is the one to be paired, so it gets the token at once and needs no
      // further questions.
      return issueToken(tx, till)
    })
  })
}
