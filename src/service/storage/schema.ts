/**
 * The steps that make the database what it is today. A new version appends a step and never edits an older one: every
 * database has run the steps it knew.
 */
export const schemaSteps = [
  `
  CREATE TABLE users (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    email TEXT NOT NULL COLLATE NOCASE UNIQUE,
    new_email TEXT COLLATE NOCASE,
    password TEXT,
    first_name TEXT NOT NULL DEFAULT '',
    last_name TEXT NOT NULL DEFAULT '',
    joined INTEGER NOT NULL,
    timezone TEXT,
    settings TEXT NOT NULL DEFAULT '{}',
    features TEXT NOT NULL DEFAULT '{}',
    first_loads INTEGER NOT NULL DEFAULT 0,
    last_report TEXT,
    second_factor TEXT
  ) STRICT;

  CREATE TABLE sessions (
    token_hash TEXT PRIMARY KEY,
    user INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    used INTEGER NOT NULL,
    pending INTEGER NOT NULL,
    confirmed INTEGER NOT NULL DEFAULT 0
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX sessions_of_user ON sessions (user);

  -- One-time secrets: log-in codes, permissions to sign up, links in mails.
  CREATE TABLE codes (
    kind TEXT NOT NULL,
    subject TEXT NOT NULL COLLATE NOCASE,
    secret_hash TEXT NOT NULL,
    expires INTEGER NOT NULL,
    tries INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (kind, subject)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE read_states (
    user INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    key TEXT NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY (user, key)
  ) STRICT, WITHOUT ROWID;

  -- What a user sees expanded, by tree: '' is the own outline, else a share.
  CREATE TABLE expansions (
    user INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    tree TEXT NOT NULL,
    key TEXT NOT NULL,
    PRIMARY KEY (user, tree, key)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE documents (
    owner INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
    root_metadata TEXT NOT NULL DEFAULT '{}'
  ) STRICT;

  -- A record is the item as it is sent, without its children, its last change and its share settings.
  CREATE TABLE items (
    document INTEGER NOT NULL REFERENCES documents ON DELETE CASCADE,
    id TEXT NOT NULL,
    parent TEXT NOT NULL,
    place INTEGER NOT NULL,
    record TEXT NOT NULL,
    lm INTEGER NOT NULL,
    lmb INTEGER,
    shows TEXT,
    deleted_root TEXT,
    deleted_at INTEGER,
    deleted_from TEXT,
    former_priority INTEGER
  ) STRICT;
  CREATE UNIQUE INDEX items_by_id ON items (document, id);
  CREATE INDEX live_children ON items (document, parent, place) WHERE deleted_root IS NULL;
  CREATE INDEX deletions ON items (document, deleted_root, parent, place) WHERE deleted_root IS NOT NULL;
  CREATE INDEX deletion_times ON items (document, deleted_at) WHERE deleted_at IS NOT NULL;
  CREATE INDEX placeholders ON items (document, shows) WHERE shows IS NOT NULL;

  CREATE TABLE transactions (
    document INTEGER NOT NULL REFERENCES documents ON DELETE CASCADE,
    id INTEGER NOT NULL,
    text TEXT NOT NULL,
    undeletes INTEGER NOT NULL,
    refused INTEGER NOT NULL,
    user INTEGER,
    client TEXT,
    push TEXT,
    made INTEGER NOT NULL,
    PRIMARY KEY (document, id)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX pushes ON transactions (document, push) WHERE push IS NOT NULL;

  CREATE TABLE shares (
    id TEXT PRIMARY KEY,
    document INTEGER NOT NULL REFERENCES documents ON DELETE CASCADE,
    item TEXT NOT NULL,
    is_open INTEGER NOT NULL DEFAULT 0,
    link_on INTEGER NOT NULL DEFAULT 0,
    link_level INTEGER,
    link_token TEXT UNIQUE,
    by_email INTEGER NOT NULL DEFAULT 0,
    log_from INTEGER NOT NULL DEFAULT 0,
    is_team_space INTEGER NOT NULL DEFAULT 0,
    UNIQUE (document, item)
  ) STRICT;

  -- Removed invitations stay, so that undoing the removal gives them back to the same person.
  CREATE TABLE invitations (
    share TEXT NOT NULL REFERENCES shares ON DELETE CASCADE,
    email TEXT NOT NULL,
    token TEXT NOT NULL UNIQUE,
    level INTEGER NOT NULL,
    is_on INTEGER NOT NULL DEFAULT 1,
    user INTEGER,
    former_user INTEGER,
    number INTEGER NOT NULL,
    PRIMARY KEY (share, email)
  ) STRICT;

  CREATE TABLE link_followers (
    share TEXT NOT NULL REFERENCES shares ON DELETE CASCADE,
    user INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    PRIMARY KEY (share, user)
  ) STRICT, WITHOUT ROWID;

  -- What followers get of a transaction, and what those get who may share themselves, when that is more.
  CREATE TABLE share_log (
    share TEXT NOT NULL REFERENCES shares ON DELETE CASCADE,
    id INTEGER NOT NULL,
    operations TEXT NOT NULL,
    admin_operations TEXT,
    client_timestamp INTEGER NOT NULL,
    ex INTEGER,
    refresh INTEGER NOT NULL,
    undeletes INTEGER NOT NULL,
    PRIMARY KEY (share, id)
  ) STRICT;

  CREATE TABLE level_log (
    share TEXT NOT NULL REFERENCES shares ON DELETE CASCADE,
    user INTEGER NOT NULL,
    id INTEGER NOT NULL,
    old_level INTEGER NOT NULL,
    new_level INTEGER NOT NULL,
    PRIMARY KEY (share, user, id)
  ) STRICT, WITHOUT ROWID;

  -- Since which transaction of the own document a user sees another's list in it.
  CREATE TABLE attached (
    user INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    share TEXT NOT NULL REFERENCES shares ON DELETE CASCADE,
    id INTEGER NOT NULL,
    push TEXT,
    PRIMARY KEY (user, share)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE read_messages (
    user INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    message TEXT NOT NULL,
    PRIMARY KEY (user, message)
  ) STRICT, WITHOUT ROWID;
  `,
  `
  CREATE TABLE job_runs (name TEXT PRIMARY KEY, day TEXT NOT NULL) STRICT, WITHOUT ROWID;

  -- Up to this transaction the log has lost its text.
  ALTER TABLE documents ADD COLUMN log_from INTEGER NOT NULL DEFAULT 0;

  ALTER TABLE users ADD COLUMN new_email_until INTEGER NOT NULL DEFAULT 0;
  UPDATE users SET new_email_until = ifnull(
    (SELECT expires FROM codes WHERE kind = 'address' AND subject = CAST(users.id AS TEXT)), 0);
  CREATE INDEX new_emails ON users (new_email) WHERE new_email IS NOT NULL;

  -- Who joined by which link. Those of former links stay, since an undo may bring such a link back.
  ALTER TABLE link_followers RENAME TO old_link_followers;
  CREATE TABLE link_followers (
    share TEXT NOT NULL REFERENCES shares ON DELETE CASCADE,
    token TEXT NOT NULL,
    user INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    PRIMARY KEY (share, token, user)
  ) STRICT, WITHOUT ROWID;
  INSERT INTO link_followers SELECT share, link_token, user FROM old_link_followers JOIN shares ON id = share;
  DROP TABLE old_link_followers;
  -- When they joined isn't known, so followers read the log from here on.
  UPDATE shares SET log_from = ifnull((SELECT max(id) FROM transactions WHERE document = shares.document), 0);
  `,
  `
  -- The time up to which summary mails have told of changes. It was a day once.
  CREATE TABLE summaries (user INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE, day TEXT NOT NULL) STRICT;
  `,
  `
  -- Which items name an uploaded file, and since when no item has.
  CREATE INDEX named_files ON items (record ->> '$.metadata.s3File.objectFolder') WHERE instr(record, '"objectFolder"');
  CREATE TABLE unnamed_files (folder TEXT PRIMARY KEY, since INTEGER NOT NULL) STRICT, WITHOUT ROWID;
  `,
  `
  -- Every token that a share ever had. Nobody else gets it, so an undo can bring it back.
  CREATE TABLE share_tokens (token TEXT PRIMARY KEY, share TEXT NOT NULL) STRICT, WITHOUT ROWID;
  INSERT INTO share_tokens SELECT link_token, id FROM shares WHERE link_token IS NOT NULL;
  INSERT OR IGNORE INTO share_tokens SELECT token, share FROM invitations;
  INSERT OR IGNORE INTO share_tokens SELECT token, share FROM link_followers;

  -- Whose budget pays for an uploaded file, with its previews. The sweep of files adds the older ones.
  CREATE TABLE uploads (
    folder TEXT PRIMARY KEY,
    user INTEGER REFERENCES users ON DELETE SET NULL,
    bytes INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX uploads_of_user ON uploads (user, bytes);
  DELETE FROM job_runs WHERE name = 'sweep of files';

  -- Files of deleted accounts. They go after the commit, or at the next start.
  CREATE TABLE doomed_files (path TEXT PRIMARY KEY) STRICT, WITHOUT ROWID;
  `,
  `
  -- Who has invited, as long as the mail has to wait.
  ALTER TABLE invitations ADD COLUMN unmailed_from INTEGER;
  CREATE INDEX unmailed_invitations ON invitations (unmailed_from) WHERE unmailed_from IS NOT NULL;

  -- Backups whose items are being added below the item "top". What the end of the service cuts off goes on later.
  CREATE TABLE restores (
    top TEXT PRIMARY KEY,
    user INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    backup TEXT NOT NULL,
    title TEXT NOT NULL,
    tries INTEGER NOT NULL DEFAULT 0
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- Where a log skips numbers, because the service had started anew. Nobody knows a transaction in a gap, unless an older
  -- copy has replaced the database that held it. "told" is 2 once one of the owner's pages has named one.
  CREATE TABLE gaps (
    document INTEGER NOT NULL REFERENCES documents ON DELETE CASCADE,
    newest INTEGER NOT NULL,
    next INTEGER NOT NULL,
    told INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (document, next)
  ) STRICT, WITHOUT ROWID;
  INSERT INTO gaps SELECT document, CAST(substr(push, 10) AS INTEGER), id, 2 FROM transactions
  WHERE push BETWEEN 'restored/' AND 'restored/:' AND user IS NULL;
  `,
  `
  -- Accounts that their users have deleted. All others that a page may still name were lost with the database.
  CREATE TABLE deleted_accounts (user INTEGER PRIMARY KEY, joined INTEGER NOT NULL) STRICT;
  `,
  `
  -- Addresses name an item by the end of its id. As one text, so that no query for a whole outline takes this index.
  CREATE INDEX short_ids ON items (document || substr(id, -12));
  `,
  `
  -- Each search of a table without row ids reads all texts that it passes, and some have megabytes.
  ALTER TABLE transactions RENAME TO old_transactions;
  CREATE TABLE transactions (
    document INTEGER NOT NULL REFERENCES documents ON DELETE CASCADE,
    id INTEGER NOT NULL,
    text TEXT NOT NULL,
    undeletes INTEGER NOT NULL,
    refused INTEGER NOT NULL,
    user INTEGER,
    client TEXT,
    push TEXT,
    made INTEGER NOT NULL,
    PRIMARY KEY (document, id)
  ) STRICT;
  INSERT INTO transactions SELECT * FROM old_transactions;
  DROP TABLE old_transactions;
  CREATE INDEX pushes ON transactions (document, push) WHERE push IS NOT NULL;
  `,
  `
  -- What the mailed link of an invitation ends with. An older invitation has none: its link ends with its token.
  CREATE TABLE IF NOT EXISTS mailed_tokens (mailed TEXT PRIMARY KEY, token TEXT NOT NULL UNIQUE) STRICT, WITHOUT ROWID;
  `,
]
