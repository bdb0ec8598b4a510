import { existsSync } from 'node:fs'
import files from '@fastify/static'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { Ground } from './ground'

/**
 * The application runs its own code only. It talks to this server and to the print service of its machine, shows
 * pictures from anywhere, and calls WhatsApp through a frame.
 */
const CONTENT_POLICY = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https:",
  "media-src 'self' data: blob: https:",
  "font-src 'self' data:",
  "connect-src 'self' data: blob: ws: wss: https: http://localhost:* http://127.0.0.1:*",
  "worker-src 'self' blob:",
  "frame-src 'self' blob: https: whatsapp:",
  "object-src 'none'",
  "base-uri 'self'",
]

const policyFor = (frameAncestors: "'self'" | "'none'") =>
  [...CONTENT_POLICY, `frame-ancestors ${frameAncestors}`].join('; ')

/** The built application: one entry page for its three addresses, and the files that the page asks for. */
export async function applicationFiles(app: FastifyInstance, { applicationDir }: Ground): Promise<void> {
  // While developing, Vite serves the application instead.
  if (!existsSync(applicationDir)) return

  await app.register(files, {
    root: applicationDir,
    prefix: '/app/',
    index: false,
    preCompressed: true,
    cacheControl: false,
    setHeaders(reply, path) {
      // Names in assets/ change with their content. Everything else is asked for again each time.
      const isNamedByContent = path.includes('/assets/')
      reply.header('cache-control', isNamedByContent ? 'public, max-age=31536000, immutable' : 'no-cache')
      // The entry page can also be asked for as a file, in many spellings.
      if (/\.html(\.\w+)?$/i.test(path) && !reply.hasHeader('content-security-policy'))
        reply.header('content-security-policy', policyFor("'self'"))
    },
  })

  const entryPage = (request: FastifyRequest, reply: FastifyReply) =>
    request.url.split('?')[0] === '/app' ? reply.redirect('/app/') : reply.sendFile('index.html')

  app.get('/', (_request, reply) => reply.redirect('/app/'))
  // A shopper whose link lost its end reads that in words, not as an answer for programs.
  for (const path of ['/app/', '/app/store', '/app/store/*']) app.get(path, entryPage)
  for (const end of ['/', '/index.html']) app.get(`/app/address-printing${end}`, entryPage)
  // Here a person gives another program access to his shop: no other page may frame it or learn its address.
  app.get('/connect/approve', (_request, reply) =>
    reply
      .headers({ 'referrer-policy': 'no-referrer', 'content-security-policy': policyFor("'none'") })
      .sendFile('index.html'),
  )
}
