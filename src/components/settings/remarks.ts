import type { Text } from '../../i18n/dictionary.ts'

/**
 * What a setting costs, sends or opens, in one sentence for the row that sets it. Each has to stay true: whoever
 * changes the reader of the setting changes it.
 */
export const REMARKS = {
  autoApproveEdits: {
    en: 'In every folder, not only in this one.',
    ar: 'في كل مجلد، لا في هذا وحده.',
  },
  inlineSuggestions: {
    en: 'One paid model call at each pause while you type.',
    ar: 'طلب مدفوع واحد للنموذج عند كل توقف أثناء الكتابة.',
  },
  autoMemory: {
    en: 'Short paid model calls after each run.',
    ar: 'طلبات قصيرة مدفوعة للنموذج بعد كل تشغيل.',
  },
  embeddings: {
    en: 'Sends the text of your sources to the provider.',
    ar: 'يرسل نص ملفاتك المصدرية إلى المزوّد.',
  },
  autoVerify: {
    en: "Runs the project's own test command, without asking in Auto-edit.",
    ar: 'يشغّل أمر الاختبار الخاص بالمشروع، دون سؤال في وضع «تعديل تلقائي».',
  },
  networkAllowlist: {
    en: "Other hosts: http_request fails, commands ask. web_fetch, downloads and the agent's browser are not held.",
    ar: 'المضيفات الأخرى: يفشل http_request وتسأل الأوامر. أما web_fetch والتنزيلات ومتصفح الوكيل فلا تُقيَّد.',
  },
  apiServer: {
    en: 'Whoever has the token can run commands as you.',
    ar: 'كل من يملك الرمز يستطيع تشغيل الأوامر باسمك.',
  },
  remote: {
    en: 'Plain HTTP: only in networks whose people you trust.',
    ar: 'HTTP بلا تشفير: فقط في شبكات تثق بمن فيها.',
  },
  agentReset: {
    en: 'Also drops model roles, allowed hosts and what a posture has set.',
    ar: 'يزيل أيضاً أدوار النماذج والمضيفات المسموح بها وما ضبطه النمط.',
  },
  resetAll: {
    en: 'Also removes your API keys, MCP servers, global memory and usage history. Language, theme and onboarding stay.',
    ar: 'يزيل أيضاً مفاتيح API وخوادم MCP والذاكرة العامة وسجل الاستخدام. وتبقى اللغة والسمة وحالة الترحيب.',
  },
} satisfies Record<string, Text>
