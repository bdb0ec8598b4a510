/** The values that the cloud provider issued for the project. They are set when the application is built. */
export interface CloudProject {
  apiKey: string
  authDomain: string
  projectId: string
  storageBucket: string
  messagingSenderId: string
  appId: string
  measurementId: string
}

/** `null` without settings: the application then runs without cloud logs and without Google sign-in. */
export const cloudProject = readCloudProject(import.meta.env)

export function readCloudProject(settings: Record<string, string | undefined>): CloudProject | null {
  const { VITE_CLOUD_API_KEY: apiKey = '', VITE_CLOUD_PROJECT_ID: projectId = '' } = settings
  if (['', 'YOUR_API_KEY'].includes(apiKey) || ['', 'YOUR_PROJECT_ID'].includes(projectId)) return null
  return {
    apiKey,
    projectId,
    authDomain: settings.VITE_CLOUD_AUTH_DOMAIN ?? '',
    storageBucket: settings.VITE_CLOUD_STORAGE_BUCKET ?? '',
    messagingSenderId: settings.VITE_CLOUD_MESSAGING_SENDER_ID ?? '',
    appId: settings.VITE_CLOUD_APP_ID ?? '',
    measurementId: settings.VITE_CLOUD_MEASUREMENT_ID ?? '',
  }
}
