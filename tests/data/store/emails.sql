-- The tables and indexes of "emails.db" at version 24576, as a new file has them.
CREATE TABLE draftAttachmentBean_t(
    recordid INTEGER PRIMARY KEY AUTOINCREMENT,
    cid TEXT,
    fullPath TEXT,
    filename TEXT,
    guid TEXT CONSTRAINT [fk_m_guid_cc] REFERENCES [emailDraftBean_t]([m_guid]) ON DELETE CASCADE ON UPDATE CASCADE,
    bAttachment INTEGER,
    fileType INTEGER,
    content TEXT);
CREATE INDEX [draftAttachmentBean_t_cid_index] ON [draftAttachmentBean_t] ([cid]);
CREATE TABLE emailAccountBean_t(
    m_email TEXT PRIMARY KEY,
    m_userId INTEGER,
    m_expiry INTEGER,
    m_isPrimary INTEGER);
CREATE TABLE emailAddressLinkBean_t(
    recordid INTEGER PRIMARY KEY AUTOINCREMENT,
    addressid INTEGER CONSTRAINT [fk_addressid_cc] REFERENCES [emailPureAddressBean_t]([addressid]) ON DELETE CASCADE ON UPDATE CASCADE,
    contentid INTEGER CONSTRAINT [fk_contentid_cc] REFERENCES [emailContentBean_t]([contentid]) ON DELETE CASCADE ON UPDATE CASCADE,
    linktype INTEGER);
CREATE TABLE emailAttachmentPartBean_t(
    m_key VARCHAR(30) PRIMARY KEY,
    m_mimeType TEXT,
    m_partId TEXT,
    m_len INTEGER,
    m_fileName TEXT,
    m_encoding INTEGER,
    m_charset TEXT,
    m_contentId TEXT,
    m_inline INTEGER,
    contentid INTEGER CONSTRAINT [fk_contentid_cc] REFERENCES [emailContentBean_t]([contentid]) ON DELETE CASCADE ON UPDATE CASCADE,
    localpath TEXT,
    beantype INTEGER,
    meetingid TEXT);
CREATE INDEX [emailAttachmentPartBean_t_m_contentId_index] ON [emailAttachmentPartBean_t] ([m_contentId]);
CREATE INDEX [emailAttachmentPartBean_t_localpath_index] ON [emailAttachmentPartBean_t] ([localpath]);
CREATE TABLE emailContactGroupBean_t(
    recordid INTEGER PRIMARY KEY AUTOINCREMENT,
    title TEXT,
    groupType INTEGER);
CREATE TABLE emailContentBean_t(
    contentid INTEGER PRIMARY KEY AUTOINCREMENT,
    m_flags INTEGER,
    m_createDate UNSIGNED INTEGER,
    m_summary TEXT,
    groupid INTEGER CONSTRAINT [fk_groupid_cc] REFERENCES [emailGroupBean_t]([groupid]) ON DELETE SET NULL ON UPDATE CASCADE,
    localid INTEGER,
    m_hastext INTEGER,
    uniqueId TEXT,
    attach_count INTEGER,
    m_readed INTEGER,
    m_starred INTEGER,
    serverdate UNSIGNED INTEGER,
    display_priority BIGINT,
    fromaddressId INTEGER,
    m_from BLOB,
    m_messageID TEXT,
    m_references TEXT,
    m_inReplyTo TEXT,
    m_replyTo BLOB,
    m_sender TEXT,
    m_subject TEXT,
    m_date UNSIGNED INTEGER,
    m_cc BLOB,
    m_to BLOB,
    m_bcc BLOB);
CREATE UNIQUE INDEX [emailContentBean_t_uniqueId_uindex] ON [emailContentBean_t] ([uniqueId]);
CREATE INDEX [emailContentBean_t_display_priority_index] ON [emailContentBean_t] ([display_priority]);
CREATE INDEX [emailContentBean_t_m_messageID_index] ON [emailContentBean_t] ([m_messageID]);
CREATE TABLE emailDraftBean_t(
    m_guid TEXT PRIMARY KEY,
    m_from TEXT,
    m_subject TEXT,
    m_to TEXT,
    m_cc TEXT,
    m_bcc TEXT,
    m_body TEXT,
    m_state INTEGER,
    m_createdate INTEGER,
    m_refs TEXT,
    bReady INTEGER,
    m_senthtml TEXT,
    m_plain TEXT,
    m_draftType INTEGER,
    m_sent TEXT,
    answeredId INTEGER,
    answeredSender TEXT);
CREATE TABLE emailFolderBean_t(
    recordid INTEGER PRIMARY KEY AUTOINCREMENT,
    m_folderType INTEGER,
    m_folderRawName TEXT,
    m_folderName TEXT,
    m_folderDelimiter TEXT,
    m_flags INTEGER,
    m_version BIGINT,
    m_nMsgCount INTEGER,
    m_nUnSeenCount INTEGER,
    m_nNextUID UNSIGNED INTEGER,
    m_validUID BIGINT,
    hidden INTEGER,
    latestTick INTEGER,
    canSelected INTEGER,
    syncAll INTEGER,
    latestIndex INTEGER,
    dbtablehash INTEGER,
    display_priority BIGINT);
CREATE INDEX [emailFolderBean_t_m_folderRawName_index] ON [emailFolderBean_t] ([m_folderRawName]);
CREATE TABLE emailFolderLinkBean_t(
    recordId INTEGER PRIMARY KEY AUTOINCREMENT,
    emailRecordId INTEGER CONSTRAINT [fk_contentid_cc] REFERENCES [emailContentBean_t]([contentid]) ON DELETE CASCADE,
    folderId INTEGER CONSTRAINT [fk_recordid_cc] REFERENCES [emailFolderBean_t]([recordid]) ON DELETE CASCADE,
    emailUID INTEGER);
CREATE INDEX [emailFolderLinkBean_t_emailUID_index] ON [emailFolderLinkBean_t] ([emailUID]);
CREATE TABLE emailGroupBean_t(
    groupid INTEGER PRIMARY KEY AUTOINCREMENT,
    m_threadId TEXT,
    m_latestEMailId INTEGER,
    m_fromServer INTEGER,
    display_priority BIGINT,
    m_num INTEGER,
    m_readed INTEGER,
    m_starred INTEGER,
    m_date INTEGER);
CREATE INDEX [emailGroupBean_t_display_priority_index] ON [emailGroupBean_t] ([display_priority]);
CREATE TABLE emailMeetingBean_t(
    meetingid TEXT PRIMARY KEY,
    meetingmethod TEXT,
    members TEXT,
    subject TEXT,
    address TEXT,
    starttime INTEGER,
    endtime INTEGER,
    organizer TEXT,
    createtime INTEGER,
    summary TEXT,
    emailrecordid INTEGER,
    alerttime INTEGER,
    alertlead INTEGER,
    snoozed INTEGER,
    flag INTEGER,
    bAllDay INTEGER,
    type INTEGER,
    linkEmailId INTEGER,
    rawinfo TEXT,
    occurrences TEXT,
    sequence INTEGER,
    inviter TEXT,
    fromothers INTEGER,
    invitersince INTEGER);
CREATE TABLE emailMeetingResponseBean_t(
    recordid INTEGER PRIMARY KEY AUTOINCREMENT,
    email TEXT,
    meetingid TEXT CONSTRAINT [fk_meetingid_cc] REFERENCES [emailMeetingBean_t]([meetingid]) ON DELETE CASCADE ON UPDATE CASCADE,
    response TEXT,
    createtime INTEGER,
    required INTEGER,
    syncflag INTEGER,
    emailrecordid INTEGER,
    answeredsequence INTEGER,
    answeredstart INTEGER,
    uninvited INTEGER);
CREATE INDEX [emailMeetingResponseBean_t_email_index] ON [emailMeetingResponseBean_t] ([email]);
CREATE TABLE emailMeetingRuleBean_t(
    recordid INTEGER PRIMARY KEY AUTOINCREMENT,
    meetingid TEXT CONSTRAINT [fk_meetingid_cc] REFERENCES [emailMeetingBean_t]([meetingid]) ON DELETE CASCADE ON UPDATE CASCADE,
    freq TEXT,
    interval INTEGER,
    count INTEGER,
    start INTEGER,
    until INTEGER,
    BYSECOND TEXT,
    BYMINUTE TEXT,
    BYHOUR TEXT,
    BYDAY TEXT,
    BYMONTHDAY TEXT,
    BYYEARDAY TEXT,
    BYWEEKNO TEXT,
    BYMONTH TEXT,
    BYSETPOS TEXT,
    WKST TEXT,
    rawInfo TEXT,
    clockchanges TEXT);
CREATE TABLE emailPlanBean_t(
    m_emailid UNSIGNED INTEGER PRIMARY KEY,
    m_from INTEGER,
    m_to INTEGER,
    m_createdate INTEGER);
CREATE TABLE emailPureAddressBean_t(
    addressid INTEGER PRIMARY KEY AUTOINCREMENT,
    m_address TEXT,
    m_name TEXT,
    m_recvcount INTEGER,
    m_sentcount INTEGER,
    m_refcount INTEGER,
    hidden INTEGER,
    m_userid INTEGER,
    m_latesttick INTEGER,
    m_nickname TEXT,
    m_latestemail UNSIGNED INTEGER,
    m_latestemailId INTEGER,
    m_unseencount INTEGER,
    m_type INTEGER,
    m_createdate INTEGER);
CREATE INDEX [emailPureAddressBean_t_m_address_index] ON [emailPureAddressBean_t] ([m_address]);
CREATE INDEX [emailPureAddressBean_t_m_type_index] ON [emailPureAddressBean_t] ([m_type]);
CREATE TABLE emailRefIdBean_t(
    refid TEXT PRIMARY KEY,
    groupid INTEGER CONSTRAINT [fk_groupid_cc] REFERENCES [emailGroupBean_t]([groupid]) ON DELETE CASCADE);
CREATE TABLE emailTextPartBean_t(
    m_key VARCHAR(30) PRIMARY KEY,
    m_mimeType TEXT,
    m_partId TEXT,
    m_len INTEGER,
    m_fileName TEXT,
    m_encoding INTEGER,
    m_charset TEXT,
    m_contentId TEXT,
    m_inline INTEGER,
    contentid INTEGER CONSTRAINT [fk_contentid_cc] REFERENCES [emailContentBean_t]([contentid]) ON DELETE CASCADE ON UPDATE CASCADE,
    m_text TEXT);
CREATE INDEX [emailTextPartBean_t_m_contentId_index] ON [emailTextPartBean_t] ([m_contentId]);
CREATE TABLE pendingActionBean_t(
    recordId INTEGER PRIMARY KEY AUTOINCREMENT,
    mailId INTEGER,
    mailKey TEXT,
    folderId INTEGER,
    uid UNSIGNED INTEGER,
    read INTEGER,
    starred INTEGER,
    targetId INTEGER,
    isMoving INTEGER,
    nextTargetId INTEGER,
    since INTEGER,
    mailDate UNSIGNED INTEGER);
CREATE INDEX [pendingActionBean_t_folderId_index] ON [pendingActionBean_t] ([folderId]);
CREATE INDEX [pendingActionBean_t_mailId_index] ON [pendingActionBean_t] ([mailId]);
