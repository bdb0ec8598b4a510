export interface Usage {
  percent: number
  total: number
  used_human: string
  total_human: string
  available_human: string
  free_human: string
}

export interface RedisMetrics {
  connected: boolean
  /** False on a server that was given none. */
  in_use: boolean
  version?: string
  used_memory_human?: string
  maxmemory?: number
  maxmemory_human?: string
  total_keys?: number
  instantaneous_ops_per_sec?: number
  hit_rate_percent?: number
  connected_clients?: number
  error?: string
}

export interface DatabaseMetrics {
  connected: boolean
  latency_ms?: number
  name?: string
  size_human?: string
  connections?: number
  error?: string
}

export interface Replica {
  client_addr: string | null
  state: string | null
  replay_lag_sec: number | null
  sync_state: string | null
}

export interface Replication {
  error?: string
  role?: 'primary' | 'standby'
  summary?: string
  streaming_count?: number
  replicas?: Replica[]
}

/** What a machine does not tell is left out. */
export interface SystemMetrics {
  cpu?: { percent: number; cores_logical: number }
  memory?: { ram?: Usage; swap?: Usage }
  disk?: { root?: Usage }
  redis?: RedisMetrics
  database?: DatabaseMetrics
  replication?: Replication
  system?: { hostname: string; os: string; runtime: string }
  process?: { rss_human: string; pid: number; num_threads?: number; cpu_percent: number }
  generated_at?: string
}

export interface ProcessRow {
  pid: number
  name: string
  cmdline: string
  user: string
  cpu_percent: number
  memory_percent: number
  rss_human: string
}

export interface ProcessSnapshot {
  rows: ProcessRow[]
  generated_at: string
  source?: string
  note?: string
}
