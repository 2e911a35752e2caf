/** The texts of the download page. Those about installers only show where the build knows the download network. */
import type { LanguageCode } from '#core/language/locales.ts';
import type { Card } from '../home/texts.ts';

/**
 * The words of the page in one language. `downloadPage` shows `installers` with `install` when
 * `settings.downloads` is set, and `commands` with `start` when it isn't. That choice depends on
 * the build and not on the language, so each language needs both pairs. The values are plain
 * strings: the tags around them belong to the templates of the page.
 */
export interface DownloadTexts {
  /**
   * The title becomes the page's only `h1` and the text its lead. Badges all get the same check
   * mark and aren't matched with anything by position, so a language may have more or fewer of
   * them.
   */
  hero: Card & { badges: readonly string[] };
  /**
   * Title and text stand above the row of links, the version below it. The three labels belong to
   * links that `offerInstaller` tells apart by `data-os`, not by their words, so they can be
   * reworded freely.
   */
  installers: Card & {
    /**
     * Label of the link `win`, which gets the class `primary` when the user agent contains
     * "Windows".
     */
    windows: string;
    /**
     * Label of the link `mac-arm64`. The script marks this one on any Mac, as the browser doesn't
     * tell the processor. The label therefore has to name the processor, or the owner of an Intel
     * Mac couldn't see that the marked link is the wrong one.
     */
    mac: string;
    /**
     * Label of the link `mac-x64`. The script never marks it as primary, so its words alone lead
     * the owner of an Intel Mac to it.
     */
    intelMac: string;
    /**
     * The line under the links as the page is served. `newest` replaces it once `latest.json` has
     * been read; it stays when the request fails, when the answer isn't a success or when scripts
     * don't run. It must therefore hold for whatever version the links lead to, and name no
     * number.
     */
    version: string;
    /** {v} and {d} stand for the version and its date. */
    newest: string;
  };
  /** In place of the installers. */
  commands: Card;
  /**
   * Part of the page from the start, but hidden. `offerInstaller` shows it when the user agent
   * names Android, an iPhone, an iPad or an iPod, and hides the row above it in the same step. It
   * stands in the box with installers as well as in the one with commands, so its words have to
   * suit both.
   */
  phone: string;
  /**
   * The cards are matched by position with the list `screens` of the page, which names five
   * pictures. The third card, for instance, gets the number 03 and the picture `review-frame.jpg`.
   * Changing the order in one language only would put its texts under the wrong pictures, and a
   * sixth card would ask for a picture called "undefined". The type doesn't catch either, as it
   * allows any number of cards.
   */
  screens: Card & { cards: readonly Card[] };
  /**
   * Has no lead, hence no `Card` for the section itself. Its cards take their icons by position
   * from `changeIcons`, which has four: the first gets `video`, the last `sparkle`. With fewer
   * cards the remaining icons go unused; with a fifth, building the page fails because there is no
   * icon for it.
   */
  changes: { title: string; cards: readonly Card[] };
  /**
   * The steps fill an ordered list, so their order carries meaning and the titles need no numbers.
   * No picture or icon depends on their position, and a language may split a step in two.
   */
  agents: Card & { steps: readonly Card[] };
  /**
   * Has the same shape as `start`, because the page puts one or the other into the same section,
   * under the id `install` in both cases. Each card becomes a box, and their number is free.
   */
  install: { title: string; cards: readonly Card[] };
  /** In place of how to install: what a start from the source needs. */
  start: { title: string; cards: readonly Card[] };
  /**
   * The last panel, which leads to the web editor. The button is a link to the editor's page in
   * the same language with `?new` added, so its label should speak of opening the editor and not
   * of downloading.
   */
  note: Card & { button: string };
}

/**
 * The type demands an entry for each `LanguageCode` with all its fields, but it can't check what
 * the page and its script expect inside them. A new language needs five cards in `screens` and
 * four in `changes`, in the order of the others, and `{v}` and `{d}` once each in `newest`, as
 * only the first of each is replaced. With version 2.0 and the date 2026-05-04T10:00:00Z the
 * English line becomes "Latest version 2.0 · 2026-05-04 · test build (unsigned)". The no-break
 * space in the Korean title keeps the two words around it on one line.
 */
export const downloadTexts: Readonly<Record<LanguageCode, DownloadTexts>> = {
  ko: {
    hero: {
      title: '큰 영상도, 내\u00a0컴퓨터에서 바로',
      text: 'VIMBREL 데스크톱 앱은 미디어를 복사하지 않고 그 자리에서 재생합니다. 편집한 내용은 프로젝트에 자동으로 저장됩니다.',
      badges: ['macOS·Windows', '미디어는 내 기기에', 'AI 에이전트와 함께'],
    },
    installers: {
      title: '이 컴퓨터용 설치 파일',
      text: '편집기와 명령줄 도구가 함께 설치됩니다. 따로 설치할 것은 없습니다.',
      windows: 'Windows용 받기',
      mac: 'macOS (Apple Silicon)',
      intelMac: 'macOS (Intel)',
      version: '서명하지 않은 테스트 빌드라서 처음 열 때 경고가 나올 수 있습니다.',
      newest: '최신 버전 {v} · {d} · 테스트 빌드(서명 없음)',
    },
    commands: {
      title: '명령 두 개로 시작합니다',
      text: 'VIMBREL 소스 폴더의 터미널에서 차례로 실행하세요. 앱을 준비하고 시작 창을 엽니다.',
    },
    phone: '모바일에서는 데스크톱 앱을 설치할 수 없습니다. 컴퓨터에서 이 페이지를 다시 열어 주세요.',
    screens: {
      title: '앱에서 되는 일',
      text: '검색과 자막은 내 기기의 AI가 처리하므로 미디어가 밖으로 나가지 않습니다.',
      cards: [
        {
          title: '보이는 대로 찾는 AI 검색',
          text: '“노을 지는 해변”이라고 적으면 그런 장면이 있는 사진과 영상을 찾습니다.',
        },
        {
          title: '장면이 눈앞에서 만들어집니다',
          text: 'AI 에이전트가 클립을 놓는 동안 타임라인과 미리보기가 바로 바뀝니다.',
        },
        {
          title: '한 프레임까지 확인',
          text: '멈춘 화면에서 위치와 타이밍을 맞추고, 고칠 곳을 에이전트에게 짚어 주세요.',
        },
        {
          title: '빛과 분위기 연출',
          text: '햇살의 방향, 색, 그림자를 클립마다 정하고 시간에 따라 바꿉니다.',
        },
        {
          title: '말소리에서 자막까지',
          text: '음성을 인식해 자막을 만들고, 대본에서 지운 줄은 영상에서도 잘라 냅니다.',
        },
      ],
    },
    changes: {
      title: '앱으로 쓰면 달라지는 것',
      cards: [
        { title: '큰 미디어를 그대로', text: '긴 영상도 브라우저로 옮기지 않고 폴더에서 바로 재생합니다.' },
        { title: '저장을 잊어도 됩니다', text: '바꿀 때마다 프로젝트에 자동으로 저장됩니다.' },
        { title: '같은 프로젝트 파일', text: '웹 편집기의 .vbrv와 .vimbrel 프로젝트를 그대로 엽니다.' },
        {
          title: '에이전트를 위한 명령',
          text: 'AI 에이전트가 vimbrel 명령으로 열린 프로젝트를 함께 편집합니다.',
        },
      ],
    },
    agents: {
      title: 'AI 에이전트와 함께 편집하기',
      text: 'Claude Code, Codex, opencode처럼 명령을 실행하는 에이전트라면 무엇이든 됩니다.',
      steps: [
        { title: '앱을 시작하세요', text: 'vimbrel 명령은 앱에 들어 있습니다.' },
        { title: '프로젝트 폴더를 여세요', text: '에이전트도 같은 폴더에서 시작합니다.' },
        { title: '에이전트에게 부탁하세요', text: '“제목을 더 늦게 나오게 해 줘”처럼 적으면 됩니다.' },
        {
          title: '함께 다듬으세요',
          text: '에이전트가 일하는 동안에도 편집할 수 있고, 양쪽의 변경이 합쳐집니다.',
        },
      ],
    },
    install: {
      title: '처음 설치할 때',
      cards: [
        {
          title: 'macOS',
          text: '.dmg를 열고 앱을 응용 프로그램 폴더로 옮기세요. 서명이 없으므로 처음에는 앱을 오른쪽 클릭한 뒤 “열기”를 고릅니다.',
        },
        {
          title: 'Windows',
          text: '.exe를 실행하세요. SmartScreen 경고가 나오면 “추가 정보 → 실행”을 고릅니다.',
        },
        {
          title: '필요한 환경',
          text: 'Apple Silicon 또는 Intel의 macOS, 64비트 Windows 10·11. 편집 화면은 웹 편집기와 같습니다.',
        },
      ],
    },
    start: {
      title: '처음 시작할 때',
      cards: [
        {
          title: '필요한 프로그램',
          text: 'Node 20.19 이상과 Chromium, Chrome 또는 Edge가 있어야 합니다. 앱의 창이 이 브라우저로 열립니다.',
        },
        {
          title: '프로젝트 바로 열기',
          text: 'npm start -- film.vbrv처럼 파일이나 폴더를 적으면 그 프로젝트가 자기 창에서 열립니다.',
        },
        { title: '다음부터는', text: 'npm start만 실행하면 됩니다. 편집 화면은 웹 편집기와 같습니다.' },
      ],
    },
    note: {
      title: '먼저 브라우저에서 써 보세요',
      text: '웹 편집기는 설치 없이 바로 열립니다. 만든 프로젝트는 나중에 앱에서 이어서 편집할 수 있습니다.',
      button: '편집기 열기',
    },
  },
  en: {
    hero: {
      title: 'Large videos, right on your computer',
      text: 'The VIMBREL desktop app plays your media where it is, without copying it. Every edit is saved into the project by itself.',
      badges: ['macOS and Windows', 'Media stays on your device', 'Works with AI agents'],
    },
    installers: {
      title: 'The installer for this computer',
      text: 'It brings the editor and the command-line tool. There is nothing else to install.',
      windows: 'Download for Windows',
      mac: 'macOS (Apple Silicon)',
      intelMac: 'macOS (Intel)',
      version: 'This is an unsigned test build, so your system may warn you at the first start.',
      newest: 'Latest version {v} · {d} · test build (unsigned)',
    },
    commands: {
      title: 'Two commands start it',
      text: 'Run them one after the other in a terminal, in the folder of the VIMBREL source. They prepare the app and open its start window.',
    },
    phone: 'The desktop app can’t be installed on a phone or tablet. Open this page on a computer.',
    screens: {
      title: 'What the app can do',
      text: 'Search and captions run on your own device, so your media never leaves it.',
      cards: [
        {
          title: 'AI search by what pictures show',
          text: 'Type “beach at sunset” and find the photos and videos that show one.',
        },
        {
          title: 'Scenes built before your eyes',
          text: 'While an AI agent places clips, the timeline and the preview follow at once.',
        },
        {
          title: 'Review down to the frame',
          text: 'Stop anywhere, check position and timing, and point the agent to what should change.',
        },
        {
          title: 'Direct light and mood',
          text: 'Set the direction of the sun, its color and the shadows for each clip, and let them change over time.',
        },
        {
          title: 'From speech to captions',
          text: 'Recognize speech, turn it into captions, and cut the video by deleting lines of its script.',
        },
      ],
    },
    changes: {
      title: 'What the app changes',
      cards: [
        {
          title: 'Large media as it is',
          text: 'Long videos play straight from their folder, without being copied into a browser.',
        },
        { title: 'Forget about saving', text: 'Each change is saved into your project by itself.' },
        {
          title: 'The same project files',
          text: 'It opens the .vbrv and .vimbrel projects of the web editor.',
        },
        {
          title: 'A command for agents',
          text: 'AI agents edit the open project with you through the vimbrel command.',
        },
      ],
    },
    agents: {
      title: 'Edit together with AI agents',
      text: 'Any agent that can run commands will do, such as Claude Code, Codex or opencode.',
      steps: [
        { title: 'Start the app', text: 'The vimbrel command comes with it.' },
        { title: 'Open a project folder', text: 'Start your agent in the same folder.' },
        { title: 'Ask the agent', text: 'Something like “let the title come in later” is enough.' },
        {
          title: 'Adjust together',
          text: 'Keep editing while the agent works: the changes of both sides are merged.',
        },
      ],
    },
    install: {
      title: 'The first install',
      cards: [
        {
          title: 'macOS',
          text: 'Open the .dmg and move the app to Applications. As the build is unsigned, open it the first time with a right click and “Open”.',
        },
        {
          title: 'Windows',
          text: 'Run the .exe. If SmartScreen warns you, choose “More info → Run anyway”.',
        },
        {
          title: 'Requirements',
          text: 'macOS on Apple Silicon or Intel, or 64-bit Windows 10 or 11. The editor’s window is that of the web editor.',
        },
      ],
    },
    start: {
      title: 'The first start',
      cards: [
        {
          title: 'What you need',
          text: 'Node 20.19 or newer, and Chromium, Chrome or Edge, in which the app’s windows open.',
        },
        {
          title: 'Open a project at once',
          text: 'Name a file or folder, as in npm start -- film.vbrv, and it opens in a window of its own.',
        },
        {
          title: 'From then on',
          text: 'npm start is all it takes. The editor’s window is that of the web editor.',
        },
      ],
    },
    note: {
      title: 'Try it in your browser first',
      text: 'The web editor opens at once, without an install. Whatever you make there can go on in the app later.',
      button: 'Open the editor',
    },
  },
  ja: {
    hero: {
      title: '大きな動画も、自分のパソコンで',
      text: 'VIMBRELデスクトップアプリは、メディアをコピーせずその場で再生します。編集した内容はプロジェクトに自動で保存されます。',
      badges: ['macOS・Windows', 'メディアは端末の中に', 'AIエージェントと一緒に'],
    },
    installers: {
      title: 'このパソコン用のインストーラー',
      text: 'エディターとコマンドラインツールが一緒に入ります。ほかに必要なものはありません。',
      windows: 'Windows版をダウンロード',
      mac: 'macOS (Apple Silicon)',
      intelMac: 'macOS (Intel)',
      version: '署名のないテスト版のため、初回の起動時に警告が出ることがあります。',
      newest: '最新バージョン {v} · {d} · テスト版(署名なし)',
    },
    commands: {
      title: '2つのコマンドで起動',
      text: 'VIMBRELのソースフォルダーで、ターミナルから順に実行してください。アプリを準備し、スタート画面を開きます。',
    },
    phone:
      'スマートフォンやタブレットにはデスクトップアプリをインストールできません。パソコンでこのページを開いてください。',
    screens: {
      title: 'アプリでできること',
      text: '検索と字幕は端末の中のAIが処理するため、メディアが外に出ることはありません。',
      cards: [
        {
          title: '写っているもので探すAI検索',
          text: '「夕焼けの海辺」と入力すると、その場面がある写真や動画が見つかります。',
        },
        {
          title: '目の前でシーンが組み上がる',
          text: 'AIエージェントがクリップを置くと、タイムラインとプレビューがすぐに変わります。',
        },
        {
          title: '1フレームまで確認',
          text: '好きなところで止めて位置とタイミングを確かめ、直したい場所をエージェントに伝えましょう。',
        },
        {
          title: '光と雰囲気を演出',
          text: '日差しの向きや色、影をクリップごとに決め、時間とともに変えられます。',
        },
        {
          title: '話し声から字幕へ',
          text: '音声を認識して字幕を作り、台本の行を消すと動画も一緒にカットされます。',
        },
      ],
    },
    changes: {
      title: 'アプリで変わること',
      cards: [
        {
          title: '大きなメディアをそのまま',
          text: '長い動画もブラウザーに移さず、フォルダーから直接再生します。',
        },
        { title: '保存を気にしなくていい', text: '変更のたびに、プロジェクトへ自動で保存されます。' },
        {
          title: '同じプロジェクトファイル',
          text: 'Webエディターの.vbrvと.vimbrelのプロジェクトをそのまま開けます。',
        },
        {
          title: 'エージェントのためのコマンド',
          text: 'AIエージェントがvimbrelコマンドで、開いているプロジェクトを一緒に編集します。',
        },
      ],
    },
    agents: {
      title: 'AIエージェントと一緒に編集',
      text: 'Claude Code、Codex、opencodeなど、コマンドを実行できるエージェントなら何でも使えます。',
      steps: [
        { title: 'アプリを起動', text: 'vimbrelコマンドはアプリに入っています。' },
        { title: 'プロジェクトフォルダーを開く', text: 'エージェントも同じフォルダーで始めます。' },
        { title: 'エージェントに頼む', text: '「タイトルをもっと遅く出して」のように伝えるだけです。' },
        { title: '一緒に調整', text: 'エージェントの作業中も編集でき、両方の変更がひとつにまとまります。' },
      ],
    },
    install: {
      title: '初めてのインストール',
      cards: [
        {
          title: 'macOS',
          text: '.dmgを開き、アプリをアプリケーションフォルダーに移します。署名がないため、初回は右クリックして「開く」を選んでください。',
        },
        {
          title: 'Windows',
          text: '.exeを実行します。SmartScreenの警告が出たら「詳細情報 → 実行」を選んでください。',
        },
        {
          title: '必要な環境',
          text: 'Apple SiliconまたはIntelのmacOS、64ビット版のWindows 10・11。編集画面はWebエディターと同じです。',
        },
      ],
    },
    start: {
      title: '初めての起動',
      cards: [
        {
          title: '必要なもの',
          text: 'Node 20.19以降と、Chromium、Chrome、Edgeのいずれか。アプリのウィンドウはこのブラウザーで開きます。',
        },
        {
          title: 'プロジェクトをすぐに開く',
          text: 'npm start -- film.vbrvのようにファイルやフォルダーを指定すると、専用のウィンドウで開きます。',
        },
        { title: '次からは', text: 'npm startだけで起動します。編集画面はWebエディターと同じです。' },
      ],
    },
    note: {
      title: 'まずはブラウザーで',
      text: 'Webエディターはインストールなしですぐに開きます。作ったプロジェクトは、あとからアプリで続けられます。',
      button: 'エディターを開く',
    },
  },
};
