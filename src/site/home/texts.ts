/** The texts of the home page. */
import type { LanguageCode } from '#core/language/locales.ts';

/**
 * A heading with its sentence, the unit from which most of these texts are built. `note` and
 * `agents.chat` use it as it is, while others widen it by intersection: `desktop` is a Card that
 * also has a `button`. A required field added here is therefore demanded in all of those places,
 * in each language.
 */
export interface Card {
  title: string;
  text: string;
}

export interface HomeTexts {
  /**
   * The tuple type demands exactly two title parts, while `badges` may have any length. The parts
   * have no fixed meaning: Korean and Japanese put "nothing to install" first, English puts it
   * second. Neither part ends in a space, so whatever sets them on one line has to supply the
   * separator.
   */
  hero: { title: readonly [string, string]; text: string; badges: readonly string[] };
  newProject: string;
  openProject: string;
  openTip: string;
  /**
   * The arrow belongs to the text here, in `openScene` and in `desktop.button`, so markup that
   * adds its own would show two. `agents.app.button` is written without one.
   */
  browse: string;
  resume: string;
  /** Under the screenshot, before its link. */
  caption: string;
  openScene: string;
  /**
   * Says in words what the picture shows, the timeline and the preview, so it has to make sense
   * without the picture. A picture with other contents needs new words in all three languages.
   */
  screenshot: string;
  /**
   * This card and `agents.app` both invite people to the desktop app, with different reasons: here
   * large media and projects kept on the computer, there agents that work through the vimbrel
   * command. When a fact about the app changes, check both, and `downloadInfo` as well.
   */
  desktop: Card & { button: string };
  /** `hover` is for people with a mouse, between the two other sentences. */
  templates: Card & {
    /**
     * The sentences are made to be joined without a separator: `text` + `hover` + `opening`, or
     * `text` + `opening` where there is no mouse. In Korean and English the first two therefore
     * end in a space, as in "Every preview was exported by this editor. " before "Hover to play
     * one. ". Japanese puts no space between sentences and has none. Trimming these strings would
     * run the sentences together.
     */
    hover: string;
    opening: string;
    /**
     * A name for the whole set of types, not for one of them; `all` is worded as the choice that
     * leaves none out.
     */
    kinds: string;
    all: string;
    open: string;
    /**
     * The ratio is written into the text, so it is true only of a picture such as 1080 by 1920.
     * Another upright format needs a text of its own.
     */
    vertical: string;
  };
  /**
   * Each language has the same eight cards in the same order, from multitrack editing to saving
   * and exporting. The type checks neither the number nor the order, so a card that is added,
   * dropped or moved in one language still compiles. Make such a change in all three, above all if
   * something is paired with the cards by their position.
   */
  features: Card & { cards: readonly Card[] };
  agents: Card & {
    /**
     * The first of two ways to work with an AI: the person copies a prompt into a chat and gets a
     * project back to open. It has no button text of its own; the labels `copy` and `view` stand
     * beside it. The second way is `app`, where agents change the project that is already open.
     */
    chat: Card;
    /**
     * What the button says before it is pressed. The outcome is worded in `says`, as `copied` or
     * `failed`, and the failure text sends people to the prompt file to copy it by hand, so that
     * file has to stay within reach.
     */
    copy: string;
    view: string;
    app: Card & { button: string };
    /**
     * A sequence in time: ask, open, adjust, export. The texts carry no numbers, so the order of
     * the array alone tells which step comes first, and it has to be the same in each language.
     */
    steps: readonly Card[];
  };
  /**
   * A promise about how the editor behaves, not just a label: media is not uploaded and backups
   * stay in the browser. The badges and the description in `pageInfo` make the same promise about
   * uploads, so these texts have to change together if the behavior does.
   */
  note: Card;
  /** What the page's script says. */
  says: { copied: string; failed: string; saved: string; unsaved: string };
}

/**
 * The Record makes the compiler demand a complete entry for each LanguageCode, so a new language
 * can't be left half translated. Readonly covers only the outer level: replacing `homeTexts.en` is
 * a type error, while assigning to `homeTexts.en.browse` is not. All pages share these objects, so
 * treat them as constants. A plain string has to be checked with `isLanguage` before it can serve
 * as the key.
 */
export const homeTexts: Readonly<Record<LanguageCode, HomeTexts>> = {
  ko: {
    hero: {
      title: ['설치 없이,', '브라우저에서 영상 편집'],
      text: '사진과 영상, 자막, 도형을 타임라인에 올리고 움직임과 빛을 더하세요. 만든 영상은 MP4로도, 배경이 투명한 영상으로도 내보냅니다.',
      badges: ['설치·가입 없음', '미디어 업로드 없음', 'AI 에이전트와 함께'],
    },
    newProject: '새 프로젝트',
    openProject: '프로젝트 열기',
    openTip: '.vbrv 프로젝트 파일',
    browse: '템플릿 둘러보기 ↓',
    resume: '이어서 편집',
    caption: '화면 속 캔버스는 이 편집기로 내보낸 첫 번째 템플릿을 재생합니다.',
    openScene: '이 장면 열기 →',
    screenshot: '타임라인과 미리보기가 보이는 VIMBREL 편집기 화면',
    desktop: {
      title: '데스크톱 앱 받기',
      text: '큰 영상도 복사하지 않고 편집하고, 프로젝트는 내 컴퓨터에 저장됩니다. AI 에이전트도 앱 안에서 함께 일합니다.',
      button: '앱 받기 →',
    },
    templates: {
      title: '템플릿으로 시작',
      text: '미리보기는 모두 이 편집기로 내보낸 영상입니다. ',
      hover: '마우스를 올리면 재생됩니다. ',
      opening: '열면 예시 미디어까지 그대로 편집할 수 있습니다.',
      kinds: '템플릿 종류',
      all: '전체',
      open: '열기',
      vertical: '세로 9:16',
    },
    features: {
      title: '할 수 있는 것',
      text: '짧은 영상 하나를 완성하는 데 필요한 도구가 한 화면에 있습니다.',
      cards: [
        { title: '멀티트랙 편집', text: '영상, 사진, 소리를 여러 트랙에 쌓고 자르고 나눕니다.' },
        { title: '모션 효과', text: '등장과 퇴장, 확대, 흔들림을 더하고 키프레임으로 다듬습니다.' },
        { title: '빛과 광원', text: '햇살, 네온, 렌즈 플레어가 사진 위에 진짜처럼 떨어집니다.' },
        { title: '도형', text: '별, 화살표, 말풍선을 그리고 모양과 색을 움직입니다.' },
        { title: '자막과 텍스트', text: '단어마다 나타나는 자막과 외곽선, 그림자, 워드아트를 씁니다.' },
        { title: '그룹 장면', text: '여러 클립을 하나로 묶어 카메라처럼 함께 움직입니다.' },
        { title: '소리 효과', text: '페이드, 덕킹, 이퀄라이저로 말소리와 음악을 맞춥니다.' },
        {
          title: '저장과 내보내기',
          text: '미디어까지 담은 .vbrv 파일 하나로 저장하고 MP4, 투명 ProRes 4444 MOV, PNG, WAV, MP3로 내보냅니다.',
        },
      ],
    },
    agents: {
      title: 'AI 에이전트와 함께 편집하기',
      text: '만들고 싶은 영상을 말로 설명하세요. AI가 프로젝트를 만들고, 마무리는 편집기에서 직접 할 수 있습니다.',
      chat: {
        title: '채팅 AI',
        text: '프롬프트를 복사해 붙여 넣고 원하는 영상을 이어서 적으세요. AI가 편집기에서 열리는 프로젝트를 만들어 줍니다.',
      },
      copy: '프롬프트 복사',
      view: '프롬프트 보기',
      app: {
        title: '데스크톱 앱과 코딩 에이전트',
        text: '에이전트가 vimbrel 명령으로 열린 프로젝트를 직접 고치고, 바뀐 화면을 확인합니다. 그동안 계속 편집해도 됩니다.',
        button: '데스크톱 앱 받기',
      },
      steps: [
        { title: '영상을 부탁하세요', text: '무엇을, 얼마나 길게, 어떤 분위기로 만들지 적습니다.' },
        { title: '편집기에서 열립니다', text: 'AI가 만든 프로젝트가 타임라인에 그대로 펼쳐집니다.' },
        { title: '말이나 손으로 다듬으세요', text: '더 부탁해도 되고, 클립을 직접 옮겨도 됩니다.' },
        { title: '내보내세요', text: 'MP4, MOV, PNG로 저장하면 끝입니다.' },
      ],
    },
    note: {
      title: '파일은 이 기기에서 처리됩니다',
      text: '사진과 영상을 서버로 올리지 않으며, 자동 백업도 이 브라우저 안에만 남습니다. 최신 Chrome이나 Edge를 권장합니다.',
    },
    says: {
      copied: '복사했습니다',
      failed: '복사하지 못했습니다. 프롬프트 파일을 열어 복사하세요.',
      saved: '자동 저장',
      unsaved: '파일에 저장하지 않은 변경 있음',
    },
  },
  en: {
    hero: {
      title: ['Edit video in your browser.', 'Nothing to install.'],
      text: 'Put photos, videos, captions and shapes on a timeline and give them motion and light. Export an MP4, or a video with a transparent background.',
      badges: ['No install, no sign-up', 'Media is never uploaded', 'Works with AI agents'],
    },
    newProject: 'New project',
    openProject: 'Open project',
    openTip: '.vbrv project file',
    browse: 'Browse templates ↓',
    resume: 'Continue editing',
    caption: 'The canvas plays the first template, exported by this editor.',
    openScene: 'Open this scene →',
    screenshot: 'The VIMBREL editor with its timeline and preview',
    desktop: {
      title: 'Get the desktop app',
      text: 'Edit large media without copying it, keep projects on your own computer, and let AI agents work right beside you in the app.',
      button: 'Get the app →',
    },
    templates: {
      title: 'Start from a template',
      text: 'Every preview was exported by this editor. ',
      hover: 'Hover to play one. ',
      opening: 'Open it to edit the real project, sample media included.',
      kinds: 'Template types',
      all: 'All',
      open: 'Open',
      vertical: 'Vertical 9:16',
    },
    features: {
      title: 'What you can do',
      text: 'Everything a short video needs, on one screen.',
      cards: [
        {
          title: 'Multitrack editing',
          text: 'Stack, trim and split video, photos and sound on as many tracks as you need.',
        },
        {
          title: 'Motion effects',
          text: 'Add entrances, exits, zooms and shakes, then refine them with keyframes.',
        },
        {
          title: 'Light and lamps',
          text: 'Sunbeams, neon and lens flares fall across your pictures like the real thing.',
        },
        {
          title: 'Shapes',
          text: 'Draw stars, arrows and speech bubbles, and animate their form and color.',
        },
        {
          title: 'Captions and text',
          text: 'Reveal captions word by word, with outlines, shadows and word art.',
        },
        {
          title: 'Group scenes',
          text: 'Join clips into one group and move them together, as a camera would.',
        },
        { title: 'Audio effects', text: 'Balance speech and music with fades, ducking and an equalizer.' },
        {
          title: 'Save and export',
          text: 'Save one .vbrv file that holds your media. Export MP4, transparent ProRes 4444 MOV, PNG, WAV or MP3.',
        },
      ],
    },
    agents: {
      title: 'Edit together with AI agents',
      text: 'Describe the video you want. An AI builds the project, and you finish it in the editor.',
      chat: {
        title: 'Chat assistants',
        text: 'Copy the prompt, paste it into a chat and describe your video. The AI answers with a project that opens in the editor.',
      },
      copy: 'Copy prompt',
      view: 'View prompt',
      app: {
        title: 'The desktop app and coding agents',
        text: 'Agents change the open project through the vimbrel command and look at the result, while you keep editing.',
        button: 'Get the desktop app',
      },
      steps: [
        { title: 'Ask for a video', text: 'Say what it shows, how long it runs and how it should feel.' },
        { title: 'It opens in the editor', text: 'The project lies on the timeline, every clip editable.' },
        { title: 'Adjust by words or by hand', text: 'Ask for changes, or drag the clips yourself.' },
        { title: 'Export', text: 'Save it as MP4, MOV or PNG. Done.' },
      ],
    },
    note: {
      title: 'Your files are processed on this device',
      text: 'Photos and videos are not uploaded, and automatic backups stay in this browser. A recent Chrome or Edge works best.',
    },
    says: {
      copied: 'Copied',
      failed: 'Could not copy. Open the prompt file and copy it.',
      saved: 'Autosaved',
      unsaved: 'Changes not saved to a file',
    },
  },
  ja: {
    hero: {
      title: ['インストールなしで、', 'ブラウザーで動画編集'],
      text: '写真や動画、字幕、図形をタイムラインに並べ、動きと光を加えましょう。MP4でも、背景が透明な動画でも書き出せます。',
      badges: ['インストール・登録不要', 'メディアのアップロードなし', 'AIエージェントと一緒に'],
    },
    newProject: '新規プロジェクト',
    openProject: 'プロジェクトを開く',
    openTip: '.vbrvプロジェクトファイル',
    browse: 'テンプレートを見る ↓',
    resume: '編集を続ける',
    caption: '画面のキャンバスでは、このエディターで書き出した最初のテンプレートを再生しています。',
    openScene: 'このシーンを開く →',
    screenshot: 'タイムラインとプレビューを表示したVIMBRELエディター',
    desktop: {
      title: 'デスクトップアプリを入手',
      text: '大きなメディアもコピーせずに編集でき、プロジェクトは自分のパソコンに保存されます。AIエージェントもアプリの中で一緒に作業します。',
      button: 'アプリを入手 →',
    },
    templates: {
      title: 'テンプレートから始める',
      text: 'プレビューはすべてこのエディターで書き出した動画です。',
      hover: 'マウスを重ねると再生されます。',
      opening: '開けばサンプル素材ごと編集できます。',
      kinds: 'テンプレートの種類',
      all: 'すべて',
      open: '開く',
      vertical: '縦型 9:16',
    },
    features: {
      title: 'できること',
      text: '短い動画を仕上げるための道具が、ひとつの画面にそろっています。',
      cards: [
        { title: 'マルチトラック編集', text: '動画、写真、音声を複数のトラックに重ね、切って分けられます。' },
        { title: 'モーションエフェクト', text: '登場や退場、ズーム、揺れを加え、キーフレームで整えます。' },
        { title: '光と光源', text: '木漏れ日、ネオン、レンズフレアが写真に自然に差し込みます。' },
        { title: '図形', text: '星、矢印、吹き出しを描き、形や色を動かせます。' },
        { title: '字幕とテキスト', text: '単語ごとに現れる字幕、縁取り、影、ワードアートが使えます。' },
        { title: 'グループシーン', text: '複数のクリップをまとめ、カメラのように一緒に動かします。' },
        { title: 'オーディオエフェクト', text: 'フェード、ダッキング、イコライザーで声と音楽を整えます。' },
        {
          title: '保存と書き出し',
          text: 'メディアを含む.vbrvファイル1つに保存し、MP4、透過ProRes 4444 MOV、PNG、WAV、MP3で書き出します。',
        },
      ],
    },
    agents: {
      title: 'AIエージェントと一緒に編集',
      text: '作りたい動画を言葉で伝えてください。AIがプロジェクトを作り、仕上げはエディターで自由にできます。',
      chat: {
        title: 'チャットAI',
        text: 'プロンプトをコピーして貼り付け、作りたい動画を書き足してください。エディターで開けるプロジェクトが返ってきます。',
      },
      copy: 'プロンプトをコピー',
      view: 'プロンプトを見る',
      app: {
        title: 'デスクトップアプリとコーディングエージェント',
        text: 'エージェントはvimbrelコマンドで開いているプロジェクトを直接編集し、結果を画面で確かめます。その間も編集を続けられます。',
        button: 'デスクトップアプリを入手',
      },
      steps: [
        { title: '動画を頼む', text: '内容、長さ、雰囲気を伝えます。' },
        { title: 'エディターで開く', text: 'AIが作ったプロジェクトがタイムラインに並びます。' },
        { title: '言葉でも手でも調整', text: 'さらに頼んでも、クリップを自分で動かしてもかまいません。' },
        { title: '書き出す', text: 'MP4、MOV、PNGで保存すれば完成です。' },
      ],
    },
    note: {
      title: 'ファイルはこの端末で処理されます',
      text: '写真や動画はアップロードされず、自動バックアップもこのブラウザーの中だけに残ります。最新のChromeまたはEdgeをおすすめします。',
    },
    says: {
      copied: 'コピーしました',
      failed: 'コピーできませんでした。プロンプトファイルを開いてコピーしてください。',
      saved: '自動保存済み',
      unsaved: 'ファイルに保存されていない変更があります',
    },
  },
};
