/*
 * Plays the remote side of a business account on a local HTTP server, with its state in memory.
 * Signing in yields a code, the code a short token, that one the user token, and reading the
 * accounts reveals the page token. What is written changes later reads: accepted posts and catalog
 * items are kept and show up in the answers. Tests steer failures through `behaviour` while the
 * server runs, and post the signed webhook messages themselves.
 */
import { createHmac, randomInt, randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text as readText } from 'node:stream/consumers'

// biome-ignore lint/suspicious/noExplicitAny: whatever the server has sent
type Fields = Record<string, any>

interface Behaviour {
  /** The person says no at the sign-in. */
  declines: boolean
  /** Holds every answer back. */
  waits: Promise<unknown> | null
  /** Refuses what is asked at such an address, quoting the token as the real service does. Without words: no JSON at all. */
  fails: { at: RegExp; words?: string } | null
}

/**
 * Wraps entries the way the answers carry them; without arguments it gives an empty list, not a
 * missing one.
 */
const list = (...data: object[]) => ({ data })

/** Stands in for the sign-in, the Graph API and the webhook's sender, with one account of each kind. */
export async function startMetaService() {
  // Ten to fourteen digits, as a string. The upper bound is not reached, and the span stays within
  // the 2^48 that randomInt allows.
  const newId = () => String(randomInt(1e9, 1e14))
  const ids = { page: newId(), instagram: newId(), catalog: newId(), waba: newId(), phone: newId() }
  // Tests look for this word in all that the server answers and stores.
  const secret = (name: string) => `SECRET-${name}-${randomUUID()}`
  // `app` is the secret that exchange() demands and that signs webhooks. `short` is good for
  // nothing but an exchange; requests are let through with `user` or `page`.
  const tokens = { app: secret('app'), short: secret('short'), user: secret('user'), page: secret('page') }
  const behaviour: Behaviour = { declines: false, waits: null, fails: null }
  // From each code to the return address it was issued for.
  const codes = new Map<string, string>()
  const items = new Map<string, Fields>()
  const posted: { path: string; body: Fields }[] = []
  const wasPosted = (edge: string) => posted.some(({ path }) => path.endsWith(edge))

  // Gives the address to which the browser is sent back. When the person declines, it carries an
  // error and the code is not told.
  function signIn(query: URLSearchParams): string {
    const back = query.get('redirect_uri') ?? ''
    const code = randomUUID()
    codes.set(code, back)
    const outcome = behaviour.declines ? 'error=access_denied' : `code=${code}`
    return `${back}?${outcome}&state=${query.get('state')}`
  }

  function exchange(query: URLSearchParams) {
    if (query.get('client_secret') !== tokens.app) return undefined
    if (query.get('fb_exchange_token') === tokens.short) return { access_token: tokens.user }
    const code = query.get('code') ?? ''
    // A code works once and with the same return address. The deletion runs after a match and
    // yields true, so a second try finds nothing. An unknown code gives undefined and a missing
    // address null, which are not equal either.
    const isGood = codes.get(code) === query.get('redirect_uri') && codes.delete(code)
    return isGood ? { access_token: tokens.short } : undefined
  }

  // The table is built anew for each request, so the product count and the attached catalog follow
  // what was written. A path that is not in it gives undefined, which becomes a refusal.
  function read(path: string): object | undefined {
    const phones = list({ id: ids.phone, display_phone_number: '+94 11 234 5678' })
    const instagram = { id: ids.instagram, username: 'pererastores' }
    const page = { id: ids.page, name: 'Perera Stores', category: 'Grocery Store' }
    // Turns true with the first accepted post to such a path and stays so.
    const isAttached = wasPosted('product_catalogs')
    // These two prefixes are given out by write(). Whatever carries them is reported as finished
    // at once, so a caller that polls need not wait.
    if (path.startsWith('handle')) return { status: 'finished' }
    if (path.startsWith('made')) return { status_code: 'FINISHED' }
    return {
      'me/accounts': {
        ...list({ ...page, access_token: tokens.page, instagram_business_account: instagram }),
        paging: { next: `https://graph.example/me/accounts?access_token=${secret('paging')}&after=1` },
      },
      'me/businesses': list({
        owned_product_catalogs: list({ id: ids.catalog, name: 'Perera catalog' }),
        owned_whatsapp_business_accounts: list({ id: ids.waba, name: 'Perera chat', phone_numbers: phones }),
      }),
      [ids.page]: {
        ...page,
        link: 'https://pages.example/perera',
        fan_count: 12_400,
        followers_count: 13_050,
      },
      [ids.instagram]: { ...instagram, name: 'Perera Stores', followers_count: 2300, media_count: 0 },
      [ids.waba]: { name: 'Perera chat', status: 'ACTIVE', country: 'LK', currency: 'USD' },
      [ids.phone]: { verified_name: 'Perera Stores', quality_rating: 'GREEN' },
      [ids.catalog]: { name: 'Perera catalog', product_count: items.size },
      [`${ids.catalog}/products`]: list(
        ...[...items.values()].map(item => ({ ...item, retailer_id: item.id, name: item.title })),
      ),
      [`${ids.waba}/product_catalogs`]: isAttached ? list({ id: ids.catalog }) : list(),
      [`${ids.waba}/phone_numbers`]: phones,
      [`${ids.waba}/message_templates`]: list({
        name: 'receipt',
        language: 'en',
        status: 'APPROVED',
        category: 'UTILITY',
      }),
      [`${ids.phone}/whatsapp_commerce_settings`]: list({
        is_catalog_visible: isAttached,
        is_cart_enabled: isAttached,
      }),
    }[path]
  }

  function write(path: string, body: Fields, token: string): object | undefined {
    const [id = '', edge] = path.split('/')
    // The target must be one of our own ids. The page takes nothing but its own token, while the
    // other ids accept the user's as well.
    if (!Object.values(ids).includes(id) || (id === ids.page && token !== tokens.page)) return undefined
    // Noted after the check, so postedTo() does not show refused posts. The growing length also
    // numbers the answers: the third accepted post can become 'made3' or 'handle3'.
    posted.push({ path, body })
    if (edge === 'messages') return { messages: [{ id: `wamid.${newId()}` }] }
    if (edge !== 'items_batch') return { id: `made${posted.length}`, success: true }
    const validation_status = []
    for (const { method, data } of body.requests) {
      // Deleting an unknown item is no error. Otherwise an item needs an image and a price above
      // zero: '250.00 LKR' is read as 250 and passes, while '0.00 LKR' or a text without a leading
      // number does not.
      if (method === 'DELETE') items.delete(data.id)
      else if (data.image_link && Number.parseFloat(data.price) > 0) items.set(data.id, data)
      else
        validation_status.push({ retailer_id: data.id, errors: [{ message: 'Price or image is missing.' }] })
    }
    // The batch gets its handle even if some items were rejected; those are listed beside it, and
    // the good ones are stored.
    return { handles: [`handle${posted.length}`], validation_status }
  }

  const server = createServer(async (request, response) => {
    // The request carries just a path, and URL needs some host to parse it; this one is never
    // contacted.
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://meta')
    const path = pathname.slice(1)
    const body = await readText(request).catch(() => '')
    const token = request.headers.authorization?.replace('Bearer ', '') ?? ''
    // In an exchange the token stands in the address, not in the header, so that one is quoted
    // first.
    const quoted = searchParams.get('fb_exchange_token') ?? token
    const refuse = (words: string) =>
      response.writeHead(400).end(JSON.stringify({ error: { message: `${words} ${quoted}`.trim() } }))
    // Comes before `fails` is read, so a test can hold a request back and still decide how it
    // ends.
    await behaviour.waits
    const { fails } = behaviour
    // Tested against the whole address with its query, not just the path.
    if (fails?.at.test(request.url ?? ''))
      return fails.words ? refuse(fails.words) : response.writeHead(200).end('<html>')
    // Stands before the token check, because a person's browser brings no token.
    if (path === 'dialog/oauth') return response.writeHead(302, { location: signIn(searchParams) }).end()
    const isExchange = path === 'oauth/access_token'
    if (!isExchange && token !== tokens.user && token !== tokens.page) return refuse('Malformed access token')
    // The body decides, not the HTTP method: a request without one counts as a read.
    const answer = isExchange
      ? exchange(searchParams)
      : body
        ? write(path, JSON.parse(body), token)
        : read(path)
    return answer ? response.end(JSON.stringify(answer)) : refuse('(#100) Unsupported request')
  })
  // Port 0 lets the system choose a free one, which is known once the server listens; the address
  // is therefore built afterwards.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}` // it listens on a port

  return {
    /** The settings that lead a server here. */
    settings: {
      META_APP_ID: '4711',
      META_APP_SECRET: tokens.app,
      META_VERIFY_TOKEN: 'it is us',
      META_GRAPH_URL: url,
      META_SIGN_IN_URL: `${url}/dialog/oauth`,
    },
    ids,
    behaviour,
    items,
    /** The bodies that were posted to paths with this end. */
    postedTo: (edge: string) => posted.filter(({ path }) => path.endsWith(edge)).map(({ body }) => body),

    /** A customer's message, signed, for the webhook. It can be posted as often as a test likes. */
    delivery(from: string, name: string, content: string | object) {
      // A string becomes a text message. An object supplies its own type and content, and as it is
      // spread last it can also replace the id, sender or time.
      const fields = typeof content === 'string' ? { type: 'text', text: { body: content } } : content
      const timestamp = String(Math.floor(Date.now() / 1000))
      const value = {
        metadata: { phone_number_id: ids.phone },
        contacts: [{ wa_id: from, profile: { name } }],
        messages: [{ id: `wamid.${newId()}`, from, timestamp, ...fields }],
      }
      // Indented, so that a signature over anything but these very bytes is wrong.
      const body = JSON.stringify(
        { entry: [{ id: ids.waba, changes: [{ field: 'messages', value }] }] },
        null,
        1,
      )
      // Signed with the same secret that `settings` gives the server. The body must be posted as
      // it is, since parsing and writing it again would change its bytes.
      const signature = `sha256=${createHmac('sha256', tokens.app).update(body).digest('hex')}`
      return { body, headers: { 'content-type': 'application/json', 'x-hub-signature-256': signature } }
    },

    // close() alone would wait for open connections, including requests that `waits` still holds
    // back, so these are dropped as well.
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}
