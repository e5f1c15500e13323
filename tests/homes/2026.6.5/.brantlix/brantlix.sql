CREATE TABLE acp_replay_sessions (
  session_key TEXT PRIMARY KEY,
  session_id TEXT NOT NULL,
  cwd TEXT NOT NULL,
  updated_at INTEGER NOT NULL
);
INSERT INTO acp_replay_sessions VALUES ('agent:main:garden', 'garden', '{home}/work/garden', 1780000000000);

CREATE TABLE installed_plugin_index (
  index_key TEXT NOT NULL PRIMARY KEY,
  generated_at_ms INTEGER NOT NULL,
  install_records_json TEXT NOT NULL,
  updated_at_ms INTEGER NOT NULL
);
INSERT INTO installed_plugin_index VALUES ('installed-plugin-index', 1780000000000, '{
  "brantlix-lark": { "source": "path", "installPath": "{home}/.brantlix/extensions/feishu-brantlix-plugin", "version": "2026.6.5" },
  "feishu": { "source": "path", "installPath": "{home}/.brantlix/extensions/feishu", "version": "2026.4.0" },
  "wecom-brantlix-plugin": { "source": "path", "installPath": "{home}/.brantlix/extensions/wecom", "version": "2026.6.5" },
  "acme-notes": { "source": "path", "installPath": "{home}/.brantlix/extensions/acme-notes", "version": "0.3.0" }
}', 1780000000000);
