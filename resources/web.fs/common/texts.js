// What the pages say, in English and in Chinese.

// Chinese leaves a blank beside Latin words, and none between its own.
const spaced = words => words.replace(/(?<=\p{Script=Han})(?=[A-Za-z0-9])|(?<=[A-Za-z0-9])(?=\p{Script=Han})/gu, ' ');

const texts = {
    me: ['me', '我'],
    to: ['To', '收件人'],
    cc: ['Cc', '抄送'],
    bcc: ['Bcc', '密送'],
    label: [name => `${name}: `, name => `${name}：`],
    everyone: ['Show all recipients', '显示所有收件人'],
    mails: [count => `${count} mails`, count => `${count} 封邮件`],
    earlier: ['Show earlier mails', '显示更早的邮件'],
    star: ['Star', '标记星标'],
    unstar: ['Remove the star', '取消星标'],
    leaveFolder: [name => `Take the newest mail out of ${name}`, name => `将最新一封邮件移出“${name}”`],
    trashFrom: [name => `Move the newest mail in ${name} to the trash`, name => `将“${name}”中的最新一封邮件移到已删除`],
    deleteFrom: [name => `Delete the newest mail in ${name} for good`, name => `彻底删除“${name}”中的最新一封邮件`],
    replyAll: ['Reply all', '回复全部'],
    more: ['More', '更多'],
    openMail: ['Open in a window of its own', '在新窗口中打开'],
    loading: ['The text is being fetched', '正在获取正文'],
    refused: ['The mail server does not hand over this text.', '邮件服务器未提供这封邮件的正文。'],
    unknownSender: ['unknown sender', '未知发件人'],
    draft: ['Draft, not sent', '草稿，未发送'],
    mailText: ['Text of the mail', '邮件正文'],
    showRest: [size => `Show the whole text (${size} MB)`, size => `显示完整正文（${size} MB）`],
    showQuote: ['Show quoted text', '显示引用内容'],
    hideQuote: ['Hide quoted text', '隐藏引用内容'],
    attachments: [count => count === 1 ? '1 attachment' : `${count} attachments`, count => `${count} 个附件`],
    saveAll: ['Save all…', '全部保存…'],

    replyTo: [names => `Reply to ${names}`, names => spaced(`回复${names}`)],
    names: [(most, last) => `${most.join(', ')} and ${last}`, (most, last) => `${most.join('、')}和${last}`],
    others: [count => `${count} others`, count => `其他 ${count} 人`],
    remove: [name => `Remove ${name}`, name => spaced(`移除${name}`)],
    openInWindow: ['Open in window', '在窗口中编辑'],
    send: ['Send', '发送'],
    replyFailed: ['The mail that this answers is gone. Nothing was sent.', '要回复的邮件已不存在，回复未发送。'],

    ACCEPTED: ['Accept', '接受'],
    TENTATIVE: ['Tentative', '暂定'],
    DECLINED: ['Decline', '拒绝'],
    conflict: ['Overlaps another meeting', '与其他会议时间冲突'],
    otherDates: [count => count === 1 ? '1 more date of this file is not in the calendar'
                                      : `${count} more dates of this file are not in the calendar`,
                 count => `该文件中另有 ${count} 个日程未加入日历`],
    update: ['Update', '修改'],
    cancelMeeting: ['Cancel meeting', '取消会议'],
    cancelled: ['Cancelled', '已取消'],
    proposed: ['Proposed', '提议的时间'],
    updated: ['Updated', '已更新'],
    removeMeeting: ['Remove from calendar', '从日历中移除'],
    noEvent: ['This entry is no longer in the calendar', '该日程已不在日历中'],

    report: ['Mail report', '邮件报告'],
    week: ['Week', '一周'],
    month: ['Month', '一个月'],
    year: ['Year', '一年'],
    correspondent: ['Correspondent', '联系人'],
    received: ['Received', '收到'],
    sent: ['Sent', '发出'],
    total: ['Total', '合计'],
    noMail: ['No mail in this time', '这段时间没有邮件'],
};

let language = 0;

export function setLocale(locale) {
    language = locale === 'cn' ? 1 : 0;
    document.documentElement.lang = language ? 'zh-CN' : 'en';
}

export function text(id, ...values) {
    const found = texts[id][language];
    return typeof found === 'function' ? found(...values) : found;
}
