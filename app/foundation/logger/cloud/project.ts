/** What the cloud provider issued for the project. It is set when the application is built. */
export interface CloudProject {
  apiKey: string
  projectId: string
}

/** `null` without settings: the application then runs without cloud logs and without Google sign-in. */
export const cloudProject = readCloudProject(import.meta.env)

export function readCloudProject(settings: Record<string, string | undefined>): CloudProject | null {
  const { VITE_CLOUD_API_KEY: apiKey = '', VITE_CLOUD_PROJECT_ID: projectId = '' } = settings
  if (['', 'YOUR_API_KEY'].includes(apiKey) || ['', 'YOUR_PROJECT_ID'].includes(projectId)) return null
  return { apiKey, projectId }
}
