export const PROVIDERS = ['claude', 'openai', 'gemini'] as const
export type Provider = (typeof PROVIDERS)[number]

/** Those that also paint, the preferred one first. */
export const PICTURE_PROVIDERS = ['gemini', 'openai'] as const
export type PictureProvider = (typeof PICTURE_PROVIDERS)[number]

export const PROVIDER_NAMES: Record<Provider, string> = {
  claude: 'Claude',
  openai: 'OpenAI',
  gemini: 'Gemini',
}

/** Of one branch. A device only ever holds the masks of the keys; '' means that there is none. */
export type AiSettings = { botType: Provider } & Record<`${Provider}ApiKey`, string>

export const keyField = (provider: Provider) => `${provider}ApiKey` as const

export function normalizeAiSettings(value: unknown): AiSettings {
  const given: Record<string, unknown> = { ...Object(value) }
  const text = (key: unknown) => (typeof key === 'string' ? key.trim() : '')
  return {
    botType: PROVIDERS.find(provider => provider === given.botType) ?? 'gemini',
    openaiApiKey: text(given.openaiApiKey),
    claudeApiKey: text(given.claudeApiKey),
    geminiApiKey: text(given.geminiApiKey),
  }
}

/** Enough to tell one key from another. A mask stays as it is. */
export function maskApiKey(key: string): string {
  const text = key.trim()
  if (!text || text.includes('…')) return text
  return text.length <= 12 ? `${text.slice(0, 4)}…` : `${text.slice(0, 10)}…${text.slice(-4)}`
}

export const missingKey = (provider: Provider) =>
  `${PROVIDER_NAMES[provider]} API key is required. Set it in Settings → AI Settings for this branch.`
