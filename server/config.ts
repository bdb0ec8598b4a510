import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { AI_ANSWER_WITHIN_MS } from '../common/ai/extraction'
import type { PrinterNetwork } from '../common/printers/networkPrinter'
import { DEFAULT_CHAT_URL } from '../common/shop/messages'
import { bareDomain } from '../common/shop/settings'
import { readPrinterNetwork } from './printing/networkSettings'
import { readSocialSettings, type SocialSettings } from './social/settings'

/** Every setting of the server. They are environment variables, read and checked once, and listed in the README. */
export interface Config {
  /** What the server is used as, by the usual name: production, development, test. */
  environment: string
  port: number
  /** The one address where the server listens; '' means every address of the machine. */
  host: string
  dataDir: string
  /** A PostgreSQL of yours; null: the server runs its own in `dataDir`. */
  databaseUrl: string | null
  /** A read replica of the database, and a Redis: the console only looks into them. */
  replicaUrl: string | null
  redisUrl: string | null
  /** Trimmed, lower case; '' means that nobody owns the platform. */
  platformOwnerEmail: string
  /** '' or the password that the platform owner's account gets when the server creates it. */
  platformOwnerPassword: string
  tls: { cert: string; key: string; maxVersion: 'TLSv1.2' } | null
  /** Where customers reach this server, as `https://pos.example.lk`; '' where nobody has said it. */
  publicUrl: string
  /** Null: text messages are printed on the server's output. */
  smsGateway: { url: string; key: string } | null
  /** Null: tills open WhatsApp themselves. */
  openClaw: { url: string; token: string } | null
  /** Null: nobody signs in with Google. */
  google: { project: string; keysUrl: string } | null
  /** Null: the server calls no printer. */
  printerNetwork: PrinterNetwork | null
  shops: {
    /** Shops are at `<slug>.<this>`; '' where they are at `/app/store/<slug>` only. */
    platformDomain: string
    /** The names under which staff reach this server. With none, no host is taken for a shop's. */
    serverHosts: string[]
    chatUrl: string
  }
  /** Null: no shop is linked to its social accounts. */
  social: SocialSettings | null
  /** Encrypts the keys of outside services; '' means a key of the server's own, in `dataDir`. */
  secretsKey: string
  ai: Record<'claude', AiProvider> &
    Record<'openai' | 'gemini', AiProvider & { pictureModel: string }> & {
      /** '' or the key for branches that have none for Claude. */
      claudeKey: string
      timeoutInMs: number
    }
}

interface AiProvider {
  url: string
  model: string
}

/** A setting that cannot be used. Its text is one sentence for the person who starts the server. */
export class ConfigError extends Error {}

export function readConfig(env: Record<string, string | undefined> = process.env): Config {
  const text = (name: string) => env[name]?.trim() ?? ''

  const port = Number(text('PORT') || 8080)
  if (!Number.isInteger(port) || port < 0 || port > 65535)
    throw new ConfigError(`PORT must be a number from 0 to 65535, not "${text('PORT')}".`)

  const databaseUrl = text('DATABASE_URL') || null
  if (databaseUrl && !/^postgres(ql)?:\/\//.test(databaseUrl))
    throw new ConfigError('DATABASE_URL must begin with postgres://')

  const publicUrl = readPublicUrl(text('PUBLIC_URL'))
  return {
    environment: text('NODE_ENV') || 'production',
    port,
    host: text('HOST'),
    dataDir: resolve(text('DATA_DIR') || 'data'),
    databaseUrl,
    replicaUrl: readAddress('REPLICA_DATABASE_URL', text, ['postgres', 'postgresql']),
    redisUrl: readAddress('REDIS_URL', text, ['redis', 'rediss']),
    platformOwnerEmail: text('PLATFORM_OWNER_EMAIL').toLowerCase(),
    platformOwnerPassword: env.PLATFORM_OWNER_PASSWORD ?? '',
    tls: readTls(text('TLS_CERT'), text('TLS_KEY')),
    publicUrl,
    smsGateway: readGateway(text('SMS_GATEWAY_URL'), text('SMS_GATEWAY_KEY')),
    openClaw: readOpenClaw(text('OPENCLAW_GATEWAY_URL'), text('OPENCLAW_BEARER_TOKEN')),
    google: readGoogle(text('GOOGLE_PROJECT'), text('GOOGLE_KEYS_URL')),
    printerNetwork: readPrinters(text('NETWORK_PRINTERS'), text('NETWORK_PRINTER_PORTS')),
    shops: readShops(text, publicUrl),
    social: readSocial(text),
    secretsKey: text('SECRETS_KEY'),
    ai: readAi(text),
  }
}

function readAddress(name: string, text: (name: string) => string, schemes: string[]): string | null {
  const address = text(name)
  if (address && !schemes.some(scheme => address.startsWith(`${scheme}://`)))
    throw new ConfigError(`${name} must begin with ${schemes[0]}://`)
  return address || null
}

function readAi(text: (name: string) => string): Config['ai'] {
  function provider(name: string, usualUrl: string, usualModel: string): AiProvider {
    const url = text(`${name}_URL`).replace(/\/$/, '') || usualUrl
    if (!URL.canParse(url)) throw new ConfigError(`${name}_URL must be a whole address.`)
    return { url, model: text(`${name}_MODEL`) || usualModel }
  }
  return {
    claude: provider('CLAUDE', 'https://api.anthropic.com', 'claude-sonnet-4-5'),
    openai: {
      ...provider('OPENAI', 'https://api.openai.com', 'gpt-4.1-mini'),
      pictureModel: text('OPENAI_PICTURE_MODEL') || 'gpt-image-1',
    },
    gemini: {
      ...provider('GEMINI', 'https://generativelanguage.googleapis.com', 'gemini-2.5-flash'),
      pictureModel: text('GEMINI_PICTURE_MODEL') || 'gemini-2.5-flash-image',
    },
    claudeKey: text('CLAUDE_API_KEY'),
    timeoutInMs: AI_ANSWER_WITHIN_MS,
  }
}

function readShops(text: (name: string) => string, publicUrl: string): Config['shops'] {
  const platformDomain = bareDomain(text('SHOP_PLATFORM_DOMAIN'))
  const serverHosts = text('SERVER_HOSTS')
    .split(',')
    .map(host => bareDomain(host).replace(/:\d+$/, ''))
    .filter(Boolean)
  if (platformDomain && serverHosts.length === 0)
    throw new ConfigError('SHOP_PLATFORM_DOMAIN needs SERVER_HOSTS, so that no shop can take one of them.')
  // Where customers find their bills is no shop's host, either.
  if (publicUrl && serverHosts.length > 0) serverHosts.push(new URL(publicUrl).hostname)
  const chatUrl = text('CHAT_LINK_URL').replace(/\/$/, '') || DEFAULT_CHAT_URL
  if (!/^https?:\/\/./.test(chatUrl)) throw new ConfigError('CHAT_LINK_URL must begin with https://')
  return { platformDomain, serverHosts, chatUrl }
}

function readSocial(text: (name: string) => string): Config['social'] {
  const settings = readSocialSettings(text)
  if (typeof settings === 'string') throw new ConfigError(settings)
  return settings
}

function readTls(certFile: string, keyFile: string): Config['tls'] {
  if (!certFile && !keyFile) return null
  if (!certFile || !keyFile) throw new ConfigError('HTTPS needs both TLS_CERT and TLS_KEY.')
  return {
    cert: readSettingFile('TLS_CERT', certFile),
    key: readSettingFile('TLS_KEY', keyFile),
    // In 1.3 anybody may ask for new keys as often as he likes, and nobody hears of it while all others wait.
    maxVersion: 'TLSv1.2',
  }
}

function readPublicUrl(address: string): string {
  if (!address) return ''
  if (!/^https?:\/\//.test(address) || !URL.canParse(address))
    throw new ConfigError('PUBLIC_URL must be a whole address, as https://pos.example.lk')
  return new URL(address).origin
}

function readSettingFile(name: string, file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    throw new ConfigError(`${name} names a file that cannot be read: ${file}`)
  }
}

function readGateway(url: string, key: string): Config['smsGateway'] {
  if (!url) return null
  if (!URL.canParse(url)) throw new ConfigError('SMS_GATEWAY_URL must be a whole address.')
  return { url, key }
}

function readOpenClaw(url: string, token: string): Config['openClaw'] {
  if (!url) return null
  if (!URL.canParse(url)) throw new ConfigError('OPENCLAW_GATEWAY_URL must be a whole address.')
  return { url: url.replace(/\/$/, ''), token }
}

function readPrinters(addresses: string, ports: string): Config['printerNetwork'] {
  const network = addresses ? readPrinterNetwork(addresses, ports) : null
  if (typeof network === 'string') throw new ConfigError(network)
  return network
}

function readGoogle(project: string, keysUrl: string): Config['google'] {
  if (!project) return null
  if (keysUrl && !URL.canParse(keysUrl)) throw new ConfigError('GOOGLE_KEYS_URL must be a whole address.')
  return { project, keysUrl: keysUrl || GOOGLE_KEYS_URL }
}

/** Where the provider publishes the keys that its identity tokens are signed with. */
const GOOGLE_KEYS_URL =
  'https://www.googleapis.com/service_accounts/v1/jwk/securetoken@system.gserviceaccount.com'
