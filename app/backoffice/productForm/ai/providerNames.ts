/*
 * Gives each AI provider its full name; a `Provider` without one fails type checking.
 */
import type { Provider } from '../../../../common/ai/aiSettings'

export const LONG_NAMES: Record<Provider, string> = {
  claude: 'Claude AI',
  openai: 'OpenAI',
  gemini: 'Google Gemini',
}
