CREATE TABLE acp_replay_sessions (
  session_key TEXT PRIMARY KEY,
  session_id TEXT NOT NULL,
  cwd TEXT NOT NULL,
  updated_at INTEGER NOT NULL
);
INSERT INTO acp_replay_sessions VALUES ('agent:main:garden', 'garden', '{home}/work/garden', 1780000000000);
