export interface SocialSettings {
  appId: string
  appSecret: string
  /** What the service must say when the webhook is entered there. */
  verifyToken: string
  graphUrl: string
  signInUrl: string
  /** Where the service reaches this server; '' means where customers do. */
  publicOrigin: string
}

/** Null when linking is not switched on; a sentence when the settings cannot be used. */
export function readSocialSettings(text: (name: string) => string): SocialSettings | string | null {
  const [appId, appSecret] = [text('META_APP_ID'), text('META_APP_SECRET')]
  if (!appId && !appSecret) return null
  if (!appId || !appSecret) return 'Shop linking needs both META_APP_ID and META_APP_SECRET.'
  const wrong = ['META_GRAPH_URL', 'META_SIGN_IN_URL', 'META_PUBLIC_URL'].find(
    name => text(name) && !URL.canParse(text(name)),
  )
  if (wrong) return `${wrong} must be a whole address.`
  return {
    appId,
    appSecret,
    verifyToken: text('META_VERIFY_TOKEN'),
    graphUrl: text('META_GRAPH_URL').replace(/\/$/, '') || 'https://graph.facebook.com/v21.0',
    signInUrl: text('META_SIGN_IN_URL') || 'https://www.facebook.com/v21.0/dialog/oauth',
    publicOrigin: text('META_PUBLIC_URL') && new URL(text('META_PUBLIC_URL')).origin,
  }
}
