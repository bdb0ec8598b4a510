-- Looked for every two seconds, among all that campaigns have queued.
create index sms_jobs_given on sms_jobs (id) where status in ('leased', 'sending');
create index sms_jobs_late on sms_jobs (created_at) where status = 'queued' and campaign_id is null;
