/*
 * Offers a fixed list of MCP servers and turns a chosen one into a configuration of the user's
 * own. The list is narrowed by category and text, and an entry can be compared with the servers
 * that the user already has. Whether something is still to be filled in is read from the entry
 * itself: from its empty values, its placeholders and its manual mark. A configuration made from
 * an entry carries the entry's id as catalogId, and by this the two find each other again, even
 * after the server was renamed.
 */
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import type { Bilingual } from '../../../shared/run/vocabulary.ts'

/**
 * “All” is a choice of the filter and no category of an entry: McpCatalogEntry excludes it, and
 * matchesCatalogue lets every entry pass under it. The words stay literal types through “as
 * const”. Without it McpCategory would be plain string, and a misspelled category in an entry
 * would compile. Removing a word here makes the entries that still use it fail the type check.
 */
export const MCP_CATEGORIES = [
  'All',
  'Development',
  '3D & Design',
  'Productivity',
  'Automation',
  'Data',
  'Knowledge',
  'Documentation',
  'Reasoning',
  'Generative AI',
] as const

/**
 * Follows the list by itself: a word added there is at once a valid filter and, as it is not
 * “All”, a valid category for an entry.
 */
export type McpCategory = (typeof MCP_CATEGORIES)[number]

/** A server that is known to work, with all that its user has to know. */
export interface McpCatalogEntry {
  /** Stays with a server that was made from it. */
  id: string
  /**
   * isAdded compares it, in small letters, with the trimmed name of a server that has no
   * catalogId. So a server that the user made by hand and called “ GitHub ” counts as the GitHub
   * entry. Once a server has a catalogId, its own name no longer matters: one made from the Figma
   * entry and renamed “Slack” still counts as Figma, and not as Slack.
   */
  name: string
  /**
   * matchesCatalogue searches both languages, whichever one the user reads, so an English word
   * also finds its entry from an Arabic interface. What people may search for has to stand here,
   * in the name or in the category, since notes, hints and arguments are not searched: “docker”
   * finds nothing, though the note of GitHub speaks of it.
   */
  description: Bilingual
  /**
   * Its text is searched too, so an entry can be found by its category while the filter is on
   * “All”. An entry filed under “All” would match no narrower filter, which is why the type
   * forbids it.
   */
  category: Exclude<McpCategory, 'All'>
  /**
   * Free text that none of the functions here reads. A search for “Upstash” therefore does not
   * find Context7, and a configuration made from the entry does not carry it.
   */
  publisher: string
  /**
   * Decides which of the optional fields below count. configFromCatalogEntry takes cwd only for
   * stdio and url only for http, and drops the other one without a word. The type does not tie
   * these fields together, but the helpers stdio and hosted do, by setting the transport along
   * with what belongs to it.
   */
  transport: 'stdio' | 'http'
  /**
   * The program alone, with its arguments kept apart in args. A hosted entry has none, and its
   * configuration then gets an empty string in this place.
   */
  command?: string
  /**
   * One element is one argument, already split, so a blank within one needs no quotes. The list is
   * readonly because the entry is shared by all who read the catalogue; configFromCatalogEntry
   * hands out a copy that may be changed.
   */
  args?: readonly string[]
  /**
   * Counts only with the http transport. Placeholders are looked for in headers and not here, so
   * an address that the user has to complete would need the manual mark as well.
   */
  url?: string
  /** An empty value is for the user to give. */
  env?: Readonly<Record<string, string>>
  /** What stands in angle brackets is for the user to replace. */
  headers?: Readonly<Record<string, string>>
  /**
   * Needed where an argument is a relative path: Maya starts src/maya_mcp_server.py, which is
   * found only from the folder of its repository. The value is copied as it stands, with its
   * ${workspace} still in it. needsManualSetup does not look at it, so a folder that the user has
   * to prepare calls for the manual mark, as Maya has it.
   */
  cwd?: string
  /** Where each credential comes from. */
  envHints?: readonly Bilingual[]
  /**
   * Advice for the reader, without effect on needsManualSetup. Vercel describes a header with
   * angle brackets in its note and still counts as ready, because it has no such header among its
   * fields. A step without which the server can't start has to be expressed by manual, by an empty
   * value or by a placeholder in a header.
   */
  note?: Bilingual
  /** It can't run before something was done outside this program. */
  manual?: true
  /**
   * Required of every entry, also of one that needs no setup. It is not copied into the
   * configuration; from a server that was made here, catalogId leads back to the entry and so to
   * this page.
   */
  docsUrl: string
  /** The entry whose logo it shares. */
  logo?: string
}

/** Whether the query occurs in an entry of the category. */
export function matchesCatalogue(entry: McpCatalogEntry, query: string, category: McpCategory): boolean {
  // The entry's category becomes own, since category is already the name of the filter that the
  // user chose.
  const { name, description, category: own } = entry
  // “  GitHub ” becomes “github”. An empty query, or one of blanks only, occurs in every text, so
  // that the category alone decides. The query is looked for as one piece and not word by word:
  // “drive a browser” finds Playwright, “browser drive” does not.
  const wanted = query.trim().toLowerCase()
  // Both conditions have to hold: “figma” under the filter “Data” finds nothing. A part of a word
  // is enough, so under “All” the query “data” finds Supabase by its category and Firebase by the
  // word “Database” in its description. The texts are put in small letters here because the query
  // already is; with only one side changed, capitals would never match.
  return (
    (category === 'All' || category === own) &&
    [name, description.en, description.ar, own].some((text) => text.toLowerCase().includes(wanted))
  )
}

/** Whether the user has a server of this entry, or one that is called the same. */
export const isAdded = ({ id, name }: McpCatalogEntry, servers: readonly MCPServerConfig[]): boolean =>
  servers.some((server) =>
    [id, name.toLowerCase()].includes(server.catalogId || server.name.trim().toLowerCase()),
  )

/** Whether the user has to fill something in before the server can work. */
export const needsManualSetup = ({ manual, env = {}, headers = {} }: McpCatalogEntry): boolean =>
  manual === true ||
  Object.values(env).some((value) => !value.trim()) ||
  Object.values(headers).some((value) => !value.trim() || value.includes('<'))

/**
 * Makes a server of the user's own from an entry. The id given by the caller names this one
 * server, while the id of the entry goes into catalogId, where isAdded looks first. Nothing is
 * checked here: whether the entry was added before is for isAdded to say, and whether values are
 * missing for needsManualSetup. The server comes out enabled in either case, also with a token
 * still empty, so a caller that wants to wait for the user has to ask before.
 */
export function configFromCatalogEntry(entry: McpCatalogEntry, id: string): MCPServerConfig {
  // Only command gets a default, since the configuration always carries one. The others stay
  // undefined where the entry lacks them, and the spreads below rely on that.
  const { name, transport, command = '', args, env, headers, url, cwd } = entry
  // Spreading undefined adds nothing, so a field that the entry lacks is absent from the result
  // instead of present and undefined. args, env and headers are copied, because the user's edits
  // would otherwise change the shared catalogue and every server made from it later. Context7, for
  // example, gives the name, an empty command, the transport http, its url, the catalogId
  // “context7” and enabled, with no args, env, headers or cwd.
  return {
    id,
    name,
    command,
    transport,
    ...(args && { args: [...args] }),
    ...(env && { env: { ...env } }),
    ...(headers && { headers: { ...headers } }),
    ...(transport === 'stdio' ? cwd && { cwd } : url && { url }),
    catalogId: entry.id,
    enabled: true,
  }
}

/**
 * Gives the three fields of a local server at once, to be spread into an entry. Without “as const”
 * the transport would widen to string and no longer fit the type of the entry. npx builds on it
 * and puts -y first, which lets npx install a package without asking. A question would wait for an
 * answer on the standard input, and there the client speaks its protocol. For Figma this gives the
 * command “npx” with the arguments -y, figma-developer-mcp and --stdio.
 */
const stdio = (command: string, ...args: string[]) => ({ transport: 'stdio' as const, command, args })
/** Fetched from npm at the first start. */
const npx = (...args: string[]) => stdio('npx', '-y', ...args)
/**
 * The counterpart for a server reached by its address. It sets neither command nor args; headers,
 * where the server wants them, stand beside it in the entry.
 */
const hosted = (url: string) => ({ transport: 'http' as const, url })

/**
 * An id must be unique here and should not change later, since servers keep it as their catalogId;
 * the two entries for Hugging Face have different ids and so can be added side by side. How the
 * values are written decides what needsManualSetup says. Logseq needs setup for its empty token,
 * though its address is filled in. The hosted Hugging Face needs it for the “<” in its header, and
 * Maya for its manual mark. Blender has both variables filled and needs none. In env only an empty
 * value counts, so a placeholder in angle brackets belongs in headers.
 */
export const MCP_CATALOG: readonly McpCatalogEntry[] = [
  {
    id: 'logseq',
    name: 'Logseq',
    description: {
      en: 'Read, search and edit your Logseq graph: pages, blocks, journal entries and queries, over its local HTTP API. Logseq must be running with the API server enabled.',
      ar: 'اقرأ مخططك في Logseq وابحث فيه وعدّله: الصفحات والكتل واليوميات والاستعلامات، عبر واجهة HTTP المحلية. يجب أن يكون Logseq يعمل وخادم الواجهة مفعّلاً.',
    },
    category: 'Knowledge',
    publisher: 'Community · ergut',
    ...stdio('uv', 'run', '--with', 'mcp-logseq', 'mcp-logseq'),
    env: { LOGSEQ_API_TOKEN: '', LOGSEQ_API_URL: 'http://127.0.0.1:12315' },
    envHints: [
      {
        en: 'LOGSEQ_API_TOKEN: create it in the API panel of Logseq, under “Authorization tokens”.',
        ar: 'LOGSEQ_API_TOKEN: أنشئه في لوحة API داخل Logseq، ضمن «Authorization tokens».',
      },
      {
        en: 'LOGSEQ_API_URL: change it only if Logseq listens on another port than 12315.',
        ar: 'LOGSEQ_API_URL: غيّره فقط إن كان Logseq يستمع على منفذ غير 12315.',
      },
    ],
    note: {
      en: 'Switch on the HTTP API server under Settings → Features, then start the server.',
      ar: 'فعّل خادم HTTP API من Settings → Features، ثم شغّل الخادم.',
    },
    docsUrl: 'https://github.com/ergut/mcp-logseq',
  },
  {
    id: 'blender',
    name: 'Blender',
    description: {
      en: 'Model in 3D by prompt: run Blender Python, inspect the scene, render it from several angles, generate models and import assets, through an add-on on a local socket.',
      ar: 'نمذجة ثلاثية الأبعاد بالطلب: شغّل Python في Blender وافحص المشهد وصوّره من عدة زوايا وولّد النماذج واستورد الأصول، عبر إضافة على مقبس محلي.',
    },
    category: '3D & Design',
    publisher: 'Community · ahujasid (not the Blender Foundation)',
    ...stdio('uvx', 'mcp-for-blender'),
    env: { BLENDER_HOST: 'localhost', BLENDER_PORT: '9876' },
    envHints: [
      {
        en: 'BLENDER_HOST and BLENDER_PORT: only for a socket other than the default one.',
        ar: 'BLENDER_HOST وBLENDER_PORT: فقط لمقبس غير الافتراضي.',
      },
    ],
    note: {
      en: '“uvx mcp-for-blender setup” installs the add-on in one step. Or run “uvx mcp-for-blender install-addon”, enable the add-on in Blender’s preferences and connect from its sidebar (N key). Needs uv and Blender 3.0 or later.',
      ar: 'يثبّت «uvx mcp-for-blender setup» الإضافة بخطوة واحدة. أو شغّل «uvx mcp-for-blender install-addon» ثم فعّل الإضافة في تفضيلات Blender واتصل من شريطها الجانبي (مفتاح N). يلزم uv وBlender 3.0 أو أحدث.',
    },
    docsUrl: 'https://pypi.org/project/mcp-for-blender/',
  },
  {
    id: 'huggingface',
    name: 'Hugging Face',
    description: {
      en: 'Search models, datasets and Spaces, and call Gradio Spaces as tools, among them the text-to-image and text-to-video generators that you enable.',
      ar: 'ابحث في النماذج ومجموعات البيانات وSpaces، واستدعِ Gradio Spaces كأدوات، ومنها مولّدات الصور والفيديو التي تفعّلها.',
    },
    category: 'Generative AI',
    publisher: 'Official · Hugging Face',
    ...hosted('https://huggingface.co/mcp'),
    headers: { Authorization: 'Bearer <YOUR_HF_TOKEN>' },
    envHints: [
      {
        en: 'Authorization: replace the placeholder with a read token from huggingface.co/settings/tokens.',
        ar: 'Authorization: استبدل العنصر النائب برمز قراءة من huggingface.co/settings/tokens.',
      },
      {
        en: 'Or sign in with OAuth: use the address https://huggingface.co/mcp?login and no header.',
        ar: 'أو سجّل الدخول عبر OAuth: استخدم العنوان https://huggingface.co/mcp?login بلا ترويسة.',
      },
    ],
    note: {
      en: 'Choose its tools and Spaces at huggingface.co/settings/mcp. Paid Spaces may use up credits.',
      ar: 'اختر أدواته وSpaces من huggingface.co/settings/mcp. قد تستهلك Spaces المدفوعة رصيداً.',
    },
    docsUrl: 'https://huggingface.co/settings/mcp',
  },
  {
    id: 'huggingface-local',
    name: 'Hugging Face (Local CLI)',
    description: {
      en: 'The official Hugging Face server, run on this machine. Needs Node.js, and a token for the tools that ask for one.',
      ar: 'خادم Hugging Face الرسمي يعمل على هذا الجهاز. يلزم Node.js، ورمز للأدوات التي تطلبه.',
    },
    category: 'Generative AI',
    publisher: 'Official · Hugging Face',
    ...npx('@llmindset/hf-mcp-server'),
    env: { HF_TOKEN: '' },
    envHints: [
      {
        en: 'HF_TOKEN: create a read token at huggingface.co/settings/tokens.',
        ar: 'HF_TOKEN: أنشئ رمز قراءة من huggingface.co/settings/tokens.',
      },
    ],
    note: {
      en: 'Also comes as an HTTP server: @llmindset/hf-mcp-server-http, port 3000. Choose its Spaces at huggingface.co/settings/mcp.',
      ar: 'يتوفر أيضاً كخادم HTTP: @llmindset/hf-mcp-server-http على المنفذ 3000. اختر Spaces من huggingface.co/settings/mcp.',
    },
    docsUrl: 'https://www.npmjs.com/package/@llmindset/hf-mcp-server',
    logo: 'huggingface',
  },
  {
    id: 'maya',
    name: 'Autodesk Maya',
    description: {
      en: 'Create and edit Maya scenes through its command port: objects, materials, modelling, saving and opening. A community project that needs manual setup; there is no official server.',
      ar: 'أنشئ مشاهد Maya وعدّلها عبر منفذ أوامره: الكائنات والمواد والنمذجة والحفظ والفتح. مشروع من المجتمع يحتاج إعداداً يدوياً؛ لا يوجد خادم رسمي.',
    },
    category: '3D & Design',
    publisher: 'Community · PatrickPalmer',
    ...stdio('python', 'src/maya_mcp_server.py'),
    // biome-ignore lint/suspicious/noTemplateCurlyInString: filled in when the server starts
    cwd: '${workspace}/MayaMCP',
    manual: true,
    note: {
      en: 'Clone the MayaMCP repository, create a virtual environment with Python 3.10 or later and install its requirements. Let the command be the Python of that environment. At the first connection answer “Allow All” in Maya.',
      ar: 'استنسخ مستودع MayaMCP وأنشئ بيئة افتراضية بـ Python 3.10 أو أحدث وثبّت متطلباتها. اجعل الأمر هو Python تلك البيئة. عند أول اتصال اختر «Allow All» في Maya.',
    },
    docsUrl: 'https://github.com/PatrickPalmer/MayaMCP',
  },
  {
    id: 'figma',
    name: 'Figma',
    description: {
      en: 'Gives the agent the frames, components, layout and styles of a Figma file, to turn a design into code. Figma also has a hosted Dev Mode server.',
      ar: 'يعطي الوكيل إطارات ملف Figma ومكوّناته وتخطيطه وأنماطه لتحويل التصميم إلى كود. لدى Figma أيضاً خادم Dev Mode مستضاف.',
    },
    category: '3D & Design',
    publisher: 'Community · Framelink',
    ...npx('figma-developer-mcp', '--stdio'),
    env: { FIGMA_API_KEY: '' },
    envHints: [
      {
        en: 'FIGMA_API_KEY: a personal access token from Figma’s settings, under “Security”.',
        ar: 'FIGMA_API_KEY: رمز وصول شخصي من إعدادات Figma، ضمن «Security».',
      },
    ],
    docsUrl: 'https://www.npmjs.com/package/figma-developer-mcp',
  },
  {
    id: 'github',
    name: 'GitHub',
    description: {
      en: 'Repositories, code search, issues, pull requests and Actions, through the official server in a local container.',
      ar: 'المستودعات والبحث في الكود والمشكلات وطلبات السحب وActions، عبر الخادم الرسمي في حاوية محلية.',
    },
    category: 'Development',
    publisher: 'Official · GitHub',
    ...stdio(
      'docker',
      'run',
      '-i',
      '--rm',
      '-e',
      'GITHUB_PERSONAL_ACCESS_TOKEN',
      'ghcr.io/github/github-mcp-server',
    ),
    env: { GITHUB_PERSONAL_ACCESS_TOKEN: '' },
    envHints: [
      {
        en: 'GITHUB_PERSONAL_ACCESS_TOKEN: a fine-grained token with only the scopes that you want to grant.',
        ar: 'GITHUB_PERSONAL_ACCESS_TOKEN: رمز دقيق الصلاحيات يحمل فقط ما تريد منحه.',
      },
    ],
    note: {
      en: 'Requires Docker. For the hosted server add an HTTP server at https://api.githubcopilot.com/mcp/ with the header “Authorization: Bearer <token>”.',
      ar: 'يتطلب Docker. للخادم المستضاف أضف خادم HTTP على https://api.githubcopilot.com/mcp/ بالترويسة «Authorization: Bearer <token>».',
    },
    docsUrl: 'https://github.com/github/github-mcp-server',
  },
  {
    id: 'slack',
    name: 'Slack',
    description: {
      en: 'List channels, read their history, post messages, reply in threads and manage reactions. The reference server is archived, but can still be installed and works with a bot token.',
      ar: 'اعرض القنوات واقرأ سجلها وانشر الرسائل ورُدّ في السلاسل وأدِر التفاعلات. الخادم المرجعي مؤرشف، لكنه ما زال قابلاً للتثبيت ويعمل برمز بوت.',
    },
    category: 'Productivity',
    publisher: 'Reference (archived) · MCP',
    ...npx('@modelcontextprotocol/server-slack'),
    env: { SLACK_BOT_TOKEN: '', SLACK_TEAM_ID: '', SLACK_CHANNEL_IDS: '' },
    envHints: [
      {
        en: 'SLACK_BOT_TOKEN: the bot user’s OAuth token (xoxb-…).',
        ar: 'SLACK_BOT_TOKEN: رمز OAuth لمستخدم البوت (xoxb-…).',
      },
      {
        en: 'SLACK_TEAM_ID: the id of the workspace; it starts with T.',
        ar: 'SLACK_TEAM_ID: معرّف مساحة العمل؛ يبدأ بحرف T.',
      },
      {
        en: 'SLACK_CHANNEL_IDS: optional, the only channels that it may use, separated by commas.',
        ar: 'SLACK_CHANNEL_IDS: اختياري، القنوات الوحيدة المسموح بها، تفصلها فواصل.',
      },
    ],
    docsUrl: 'https://github.com/modelcontextprotocol/servers-archived/tree/main/src/slack',
  },
  {
    id: 'firebase',
    name: 'Firebase',
    description: {
      en: 'Firestore and Realtime Database, Auth users, security rules, Crashlytics, Cloud Functions logs, Remote Config and App Hosting, by the server that comes with firebase-tools.',
      ar: 'Firestore وRealtime Database ومستخدمو Auth وقواعد الأمان وCrashlytics وسجلات Cloud Functions وRemote Config وApp Hosting، عبر الخادم المرفق مع firebase-tools.',
    },
    category: 'Development',
    publisher: 'Official · Google/Firebase',
    ...npx('firebase-tools@latest', 'mcp'),
    note: {
      en: 'Sign in first with “firebase login”, or with the server’s own login tool. It uses those credentials, and no environment variables.',
      ar: 'سجّل الدخول أولاً بـ «firebase login» أو بأداة الدخول في الخادم نفسه. يستخدم بيانات الدخول تلك، لا متغيرات البيئة.',
    },
    docsUrl: 'https://firebase.google.com/docs/cli/mcp-server',
  },
  {
    id: 'vercel',
    name: 'Vercel',
    description: {
      en: 'Search the documentation, and look into projects, deployments, their logs and Web Analytics. The browser asks you to sign in at the first connection.',
      ar: 'ابحث في التوثيق واطّلع على المشاريع وعمليات النشر وسجلاتها وWeb Analytics. يطلب المتصفح تسجيل الدخول عند أول اتصال.',
    },
    category: 'Development',
    publisher: 'Official · Vercel',
    ...hosted('https://mcp.vercel.com'),
    note: {
      en: 'If the sign-in is refused, add the header “Authorization: Bearer <VERCEL_TOKEN>” in the edit form.',
      ar: 'إن رُفض تسجيل الدخول فأضف الترويسة «Authorization: Bearer <VERCEL_TOKEN>» في نموذج التعديل.',
    },
    docsUrl: 'https://vercel.com/docs/mcp/vercel-mcp',
  },
  {
    id: 'supabase',
    name: 'Supabase',
    description: {
      en: 'Tables and SQL, edge functions, logs and the configuration of your projects. The browser asks you to sign in at the first connection; there is no token to copy.',
      ar: 'الجداول وSQL والدوال الطرفية والسجلات وإعدادات مشاريعك. يطلب المتصفح تسجيل الدخول عند أول اتصال؛ لا رمز تنسخه.',
    },
    category: 'Data',
    publisher: 'Official · Supabase',
    ...hosted('https://mcp.supabase.com/mcp'),
    note: {
      en: 'Add “?project_ref=<ref>&read_only=true” to the URL to let it read one project and change nothing.',
      ar: 'أضف «?project_ref=<ref>&read_only=true» إلى الرابط ليقرأ مشروعاً واحداً ولا يغيّر شيئاً.',
    },
    docsUrl: 'https://supabase.com/docs/guides/getting-started/mcp',
  },
  {
    id: 'playwright',
    name: 'Playwright',
    description: {
      en: 'Drive a browser by what its pages say, without a vision model: navigate, click, fill in forms and take screenshots.',
      ar: 'قُد متصفحاً بما تقوله صفحاته، دون نموذج رؤية: تنقّل وانقر واملأ النماذج والتقط الصور.',
    },
    category: 'Automation',
    publisher: 'Official · Microsoft',
    ...npx('@playwright/mcp@latest'),
    note: {
      en: 'The first run downloads Chromium. Arguments such as --headless, --browser firefox or --isolated change how it works.',
      ar: 'ينزّل التشغيل الأول Chromium. تغيّر عمله وسائط مثل --headless أو --browser firefox أو --isolated.',
    },
    docsUrl: 'https://github.com/microsoft/playwright-mcp',
  },
  {
    id: 'context7',
    name: 'Context7',
    description: {
      en: 'Up-to-date documentation and code examples of libraries, for exactly the version that you use.',
      ar: 'توثيق محدّث للمكتبات وأمثلة كود، للإصدار الذي تستخدمه بالضبط.',
    },
    category: 'Documentation',
    publisher: 'Official · Upstash',
    ...hosted('https://mcp.context7.com/mcp'),
    note: {
      en: 'Works without an account at a low rate. The header “Authorization: Bearer <CONTEXT7_API_KEY>” with a free key raises the limits.',
      ar: 'يعمل بلا حساب بمعدل منخفض. ترفع الترويسة «Authorization: Bearer <CONTEXT7_API_KEY>» بمفتاح مجاني هذه الحدود.',
    },
    docsUrl: 'https://github.com/upstash/context7',
  },
  {
    id: 'sequential-thinking',
    name: 'Sequential Thinking',
    description: {
      en: 'Structured reasoning, step by step, with revisions and branches.',
      ar: 'تفكير منظّم خطوة بخطوة، مع المراجعة والتفرّع.',
    },
    category: 'Reasoning',
    publisher: 'Official · MCP reference',
    ...npx('@modelcontextprotocol/server-sequential-thinking'),
    note: {
      en: 'The variable DISABLE_THOUGHT_LOGGING=true keeps its thoughts out of the error output.',
      ar: 'يُبقي المتغير DISABLE_THOUGHT_LOGGING=true أفكاره خارج مخرجات الخطأ.',
    },
    docsUrl: 'https://github.com/modelcontextprotocol/servers/tree/main/src/sequentialthinking',
  },
  {
    id: 'magic-21st',
    name: '21st MCP (Magic)',
    description: {
      en: 'Search the 21st.dev catalogue for interface components, and generate new ones. Formerly Magic MCP, now a plain HTTP server.',
      ar: 'ابحث في كتالوج 21st.dev عن مكوّنات الواجهات وولّد جديدة. كان اسمه Magic MCP، وهو الآن خادم HTTP عادي.',
    },
    category: 'Development',
    publisher: 'Official · 21st.dev',
    ...hosted('https://21st.dev/api/mcp'),
    headers: { 'x-api-key': '<YOUR_21ST_API_KEY>' },
    note: {
      en: 'Replace the header’s value with a free key from 21st.dev. Keys of the former Magic MCP no longer work.',
      ar: 'استبدل قيمة الترويسة بمفتاح مجاني من 21st.dev. مفاتيح Magic MCP السابقة لم تعد تعمل.',
    },
    docsUrl: 'https://21st.dev',
  },
  {
    id: 'puppeteer',
    name: 'Puppeteer',
    description: {
      en: 'A second way to drive a browser: navigate, fill in forms, click and take screenshots. An archived reference server that can still be installed.',
      ar: 'طريقة ثانية لقيادة المتصفح: تنقّل واملأ النماذج وانقر والتقط الصور. خادم مرجعي مؤرشف ما زال قابلاً للتثبيت.',
    },
    category: 'Automation',
    publisher: 'Reference (archived) · MCP',
    ...npx('@modelcontextprotocol/server-puppeteer'),
    docsUrl: 'https://github.com/modelcontextprotocol/servers-archived/tree/main/src/puppeteer',
  },
  {
    id: 'linear',
    name: 'Linear',
    description: {
      en: 'Find, create and update issues, projects and comments, and search documents. The browser asks you to sign in at the first connection.',
      ar: 'اعثر على المشكلات والمشاريع والتعليقات وأنشئها وحدّثها وابحث في المستندات. يطلب المتصفح تسجيل الدخول عند أول اتصال.',
    },
    category: 'Productivity',
    publisher: 'Official · Linear',
    ...hosted('https://mcp.linear.app/mcp'),
    note: {
      en: 'Add “/readonly” to the URL to let it change nothing. An API key also works, as the header “Authorization: Bearer <token>”.',
      ar: 'أضف «/readonly» إلى الرابط كي لا يغيّر شيئاً. يعمل أيضاً مفتاح API بالترويسة «Authorization: Bearer <token>».',
    },
    docsUrl: 'https://linear.app/docs/mcp',
  },
  {
    id: 'stripe',
    name: 'Stripe',
    description: {
      en: 'Read and change customers, invoices, subscriptions and refunds, look at the figures and search the documentation.',
      ar: 'اقرأ العملاء والفواتير والاشتراكات والمبالغ المستردة وغيّرها، واطّلع على الأرقام وابحث في التوثيق.',
    },
    category: 'Development',
    publisher: 'Official · Stripe',
    ...hosted('https://mcp.stripe.com'),
    headers: { Authorization: 'Bearer <YOUR_STRIPE_AGENT_API_KEY>' },
    envHints: [
      {
        en: 'Authorization: create an agent API key in the Stripe dashboard and replace the placeholder, or remove the header and sign in with the browser.',
        ar: 'Authorization: أنشئ مفتاح API للوكلاء في لوحة Stripe واستبدل العنصر النائب، أو أزل الترويسة وسجّل الدخول بالمتصفح.',
      },
    ],
    note: {
      en: 'After 30 Nov 2026 only agent keys are accepted. Its tools can move money: let each call ask for your approval.',
      ar: 'بعد 30 نوفمبر 2026 لا تُقبل إلا مفاتيح الوكلاء. تستطيع أدواته تحريك المال: دع كل استدعاء يطلب موافقتك.',
    },
    docsUrl: 'https://docs.stripe.com/mcp',
  },
  {
    id: 'notion',
    name: 'Notion',
    description: {
      en: 'Search your workspace, and create and edit pages, databases, projects and meeting notes. The browser asks you to sign in at the first connection.',
      ar: 'ابحث في مساحة عملك وأنشئ الصفحات وقواعد البيانات والمشاريع وملاحظات الاجتماعات وعدّلها. يطلب المتصفح تسجيل الدخول عند أول اتصال.',
    },
    category: 'Knowledge',
    publisher: 'Official · Notion',
    ...hosted('https://mcp.notion.com/mcp'),
    note: {
      en: 'Business and Enterprise workspaces can create an MCP token in Notion’s developer portal and send it as the header “Authorization: Bearer <token>”.',
      ar: 'تستطيع مساحات Business وEnterprise إنشاء رمز MCP في بوابة مطوّري Notion وإرساله بالترويسة «Authorization: Bearer <token>».',
    },
    docsUrl: 'https://developers.notion.com/docs/mcp',
  },
  {
    id: 'sentry',
    name: 'Sentry',
    description: {
      en: 'Search errors, analyse performance, triage and update issues, and look into releases and projects. The browser asks you to sign in at the first connection.',
      ar: 'ابحث في الأخطاء وحلّل الأداء وافرز المشكلات وحدّثها واطّلع على الإصدارات والمشاريع. يطلب المتصفح تسجيل الدخول عند أول اتصال.',
    },
    category: 'Development',
    publisher: 'Official · Sentry',
    ...hosted('https://mcp.sentry.dev/mcp'),
    note: {
      en: 'Add “/organisation/project” to the URL to keep to one project. For your own Sentry installation use “sentry mcp” as a local process.',
      ar: 'أضف «/organisation/project» إلى الرابط للاقتصار على مشروع واحد. لتثبيت Sentry الخاص بك استخدم «sentry mcp» كعملية محلية.',
    },
    docsUrl: 'https://docs.sentry.io/product/sentry-mcp/',
  },
]
