/** The texts of the guide. */
import type { LanguageCode } from '#core/language/locales.ts';
import type { Card } from '../home/texts.ts';

/**
 * What guidePage needs in one language. The fields are put into the page one by one, so a new
 * field shows up nowhere until guidePage places it too. The card lists are the exception: they are
 * mapped, so a card added to a list appears without any change to the page.
 */
export interface GuideTexts {
  /**
   * The accessible name of the header's navigation, which holds the language links and the
   * feedback link. It goes into aria-label and is not printed on the page.
   */
  label: string;
  /**
   * The words of the link to the feedback address, shown in the header and again in the footer.
   * The answer to the last question quotes these words, such as “Send feedback” in English, so a
   * change here must be repeated there in the same language, or the answer names a link that
   * readers can't find.
   */
  feedback: string;
  /**
   * The main heading, the page's one h1. The titles of the four groups below become h2, and those
   * of their cards h3.
   */
  title: string;
  /**
   * The lead paragraph under the heading. In all three languages it promises five steps, so it has
   * to change together with the number of cards in steps.
   */
  text: string;
  /**
   * The words of the link to the editor. They appear twice, above the steps and below the
   * questions, so they must read well in both places.
   */
  open: string;
  /**
   * The cards follow one another in the order of the array, and the markup writes no numbers
   * beside them, so the order alone tells the sequence. The title names the count too: five in
   * words and five cards in each language. Adding a step means changing this title and the lead as
   * well.
   */
  steps: { title: string; cards: readonly Card[] };
  /**
   * Four cards in each language. The first three are the formats that the last step offers for
   * export: MP4, transparent MOV and PNG. The fourth, .vbrv, is the project file from the step
   * about saving, and its text says that it is no finished video. A new export format therefore
   * belongs both here and in that step.
   */
  formats: { title: string; cards: readonly Card[] };
  /**
   * A card with one more text: link holds the words of the anchor to /agents.md. Here the title
   * becomes a section heading and not the heading of a card, which is why guidePage places the
   * three parts itself.
   */
  agents: Card & { link: string };
  /**
   * The order carries meaning here. guidePage replaces the answer of the last card where the
   * settings have no feedback address, so the question about suggestions must stay at the end in
   * every language. With a seventh question behind it, that one would get the noFeedback answer,
   * and the sixth would go on pointing to a link that the page lacks.
   */
  questions: { title: string; cards: readonly Card[] };
  /** The answer to "Where do I suggest features?" where the site has no such place. */
  noFeedback: string;
  /**
   * The words of the footer's link to the maker's address. They are the whole text of the link, as
   * no name is added after them, and they are left out along with the link when the settings have
   * no maker.
   */
  maker: string;
}

/**
 * The Record type asks for an entry for each language code, so a new language doesn't compile
 * until its texts are here, and guidePage can look them up without a fallback. The compiler
 * doesn't compare the lists, though: that all languages have five steps, four formats and six
 * questions in the same order has to be kept by hand. Facts repeated in each language, such as the
 * speeds from 0.25 to 8, must be changed in all three.
 */
export const guideTexts: Readonly<Record<LanguageCode, GuideTexts>> = {
  ko: {
    label: '사용법',
    feedback: '건의하기',
    title: '설치 없이 무료로 온라인 영상 편집하기',
    text: 'VIMBREL 영상편집기는 브라우저에서 열립니다. 가입도 업로드도 없이, 다섯 단계면 첫 영상을 내보낼 수 있습니다.',
    open: '영상편집기 열기',
    steps: {
      title: '다섯 단계로 만드는 첫 영상',
      cards: [
        {
          title: '미디어 가져오기',
          text: '영상, 사진, 음성 파일을 편집기로 끌어 놓으세요. 에셋 목록에 들어간 파일을 타임라인으로 끌면 클립이 됩니다.',
        },
        {
          title: '자르고 나누기',
          text: '클립의 양 끝을 끌어 길이를 줄입니다. 재생 위치에서 둘로 나누려면 편집 메뉴의 “재생 위치에서 분할”을 누르세요.',
        },
        {
          title: '속도와 모션 효과',
          text: '속도는 0.25배에서 8배까지 바꿀 수 있습니다. 효과 목록에서 등장, 확대, 흔들림을 골라 클립에 더하세요.',
        },
        {
          title: '편집할 수 있는 프로젝트로 저장',
          text: '저장하면 미디어까지 담긴 .vbrv 파일이 생겨 언제든 이어서 편집합니다. “다른 이름으로 저장”은 새 파일로 옮겨 가고, “사본 저장”은 지금 파일을 그대로 둔 채 복사본만 남깁니다.',
        },
        {
          title: '내보내기',
          text: '“내보내기”를 누르고 MP4, 투명한 ProRes 4444 MOV, PNG 중에서 고르세요. 타임라인의 출력 구간만 내보낼 수도 있습니다.',
        },
      ],
    },
    formats: {
      title: '어떤 형식으로 내보낼까요?',
      cards: [
        { title: 'MP4', text: '올리고 공유하기에 가장 무난합니다. 거의 모든 기기와 서비스에서 재생됩니다.' },
        {
          title: '투명 MOV',
          text: 'ProRes 4444로 배경의 투명도를 지킵니다. 다른 편집 프로그램에 자막이나 로고를 얹을 때 쓰세요.',
        },
        {
          title: 'PNG',
          text: '지금 보는 프레임을 배경이 투명한 그림 한 장으로 저장합니다. 썸네일에 알맞습니다.',
        },
        {
          title: '.vbrv',
          text: '완성본이 아니라 프로젝트입니다. 클립과 효과, 미디어가 모두 들어 있어 다시 편집할 수 있습니다.',
        },
      ],
    },
    agents: {
      title: 'AI 에이전트로 프로젝트 만들기',
      text: 'AI 에이전트는 프로젝트를 JSON으로 써서 링크나 파일로 건넬 수 있습니다. 아래 안내를 에이전트에게 보여 주고 원하는 영상을 설명하세요.',
      link: '에이전트용 안내 (agents.md)',
    },
    questions: {
      title: '자주 묻는 질문',
      cards: [
        { title: '무료인가요?', text: '네. 가입할 필요도 없고 내보낸 영상에 워터마크도 없습니다.' },
        {
          title: '파일이 업로드되나요?',
          text: '아니요. 사진과 영상은 브라우저 안에서 처리되며 이 기기를 떠나지 않습니다.',
        },
        {
          title: '긴 영상도 편집할 수 있나요?',
          text: '짧은 영상에 알맞게 만들었습니다. 몇 분까지는 편하게 편집하지만, 큰 파일이 많다면 데스크톱 앱이 더 빠릅니다.',
        },
        {
          title: '어떤 브라우저를 써야 하나요?',
          text: '컴퓨터의 최신 Chrome이나 Edge를 권장합니다. 그 밖의 브라우저에서는 MP4 내보내기가 안 될 수 있습니다.',
        },
        {
          title: '자동 백업만 믿어도 되나요?',
          text: '자동 백업은 창이 갑자기 닫혔을 때를 위한 것입니다. 브라우저 데이터를 지우면 함께 사라지므로, 중요한 작업은 .vbrv 파일로 저장하세요.',
        },
        {
          title: '기능 제안이나 오류 제보는 어디에 하나요?',
          text: '이 페이지 위의 “건의하기”에 남겨 주세요.',
        },
      ],
    },
    noFeedback: '이 편집기를 제공한 사람에게 알려 주세요.',
    maker: '만든 곳',
  },
  en: {
    label: 'Guide',
    feedback: 'Send feedback',
    title: 'Edit video online for free, without installing anything',
    text: 'The VIMBREL video editor opens in your browser. There is no sign-up and no upload, and five steps lead to your first exported video.',
    open: 'Open the video editor',
    steps: {
      title: 'Your first video in five steps',
      cards: [
        {
          title: 'Import media',
          text: 'Drop videos, photos or sounds onto the editor. They join the list of assets; drag one onto the timeline to make a clip of it.',
        },
        {
          title: 'Trim and split',
          text: 'Drag either end of a clip to shorten it. To cut it in two, put the playhead there and choose “Split at playhead” in the Edit menu.',
        },
        {
          title: 'Speed and motion effects',
          text: 'Play a clip at 0.25 to 8 times its speed. Pick an entrance, a zoom or a shake from the list of effects to add it to the clip.',
        },
        {
          title: 'Save a project you can edit again',
          text: 'Saving writes a .vbrv file that holds your media too, so you can go on at any time. “Save as” moves on to a new file; “Save a copy” leaves your current file as it is and writes another beside it.',
        },
        {
          title: 'Export',
          text: 'Press “Export” and choose MP4, transparent ProRes 4444 MOV or PNG. You can also export just the output range of the timeline.',
        },
      ],
    },
    formats: {
      title: 'Which format should I export?',
      cards: [
        {
          title: 'MP4',
          text: 'The safe choice for uploading and sharing. It plays on nearly every device and service.',
        },
        {
          title: 'Transparent MOV',
          text: 'ProRes 4444 keeps the background transparent. Use it to lay captions or a logo over a film in another editor.',
        },
        {
          title: 'PNG',
          text: 'The frame you see now, as one picture with a transparent background. Good for thumbnails.',
        },
        {
          title: '.vbrv',
          text: 'Not a finished video but the project: clips, effects and media, ready to be edited again.',
        },
      ],
    },
    agents: {
      title: 'Make a project with an AI agent',
      text: 'AI agents can write a project as JSON and hand it over as a link or a file. Show your agent the guide below, and describe the video you want.',
      link: 'Guide for agents (agents.md)',
    },
    questions: {
      title: 'Questions and answers',
      cards: [
        {
          title: 'Is it free?',
          text: 'Yes. You don’t need an account, and exported videos carry no watermark.',
        },
        {
          title: 'Are my files uploaded?',
          text: 'No. Photos and videos are processed inside your browser and never leave this device.',
        },
        {
          title: 'Can I edit long videos?',
          text: 'It is made for short ones. A few minutes are comfortable; with many large files the desktop app is faster.',
        },
        {
          title: 'Which browser should I use?',
          text: 'A recent Chrome or Edge on a computer. Other browsers may not be able to export MP4.',
        },
        {
          title: 'Is the automatic backup enough?',
          text: 'It is there for a window that closes by accident. Clearing your browser’s data deletes it, so save what matters as a .vbrv file.',
        },
        {
          title: 'Where can I suggest features or report problems?',
          text: 'Under “Send feedback” at the top of this page.',
        },
      ],
    },
    noFeedback: 'Tell whoever provides this editor to you.',
    maker: 'Made by',
  },
  ja: {
    label: '使い方',
    feedback: 'ご意見・ご要望',
    title: 'インストールなし、無料でオンライン動画編集',
    text: 'VIMBREL動画編集はブラウザーで開きます。登録もアップロードも必要なく、5つの手順で最初の動画を書き出せます。',
    open: '動画編集を開く',
    steps: {
      title: '5つの手順で最初の動画',
      cards: [
        {
          title: 'メディアを読み込む',
          text: '動画、写真、音声ファイルをエディターにドロップします。アセット一覧に入ったファイルをタイムラインにドラッグすると、クリップになります。',
        },
        {
          title: '切って分ける',
          text: 'クリップの端をドラッグすると短くなります。2つに分けるには、再生位置を合わせて編集メニューの「再生位置で分割」を選びます。',
        },
        {
          title: '速度とモーションエフェクト',
          text: '速度は0.25倍から8倍まで変えられます。エフェクトの一覧から登場、ズーム、揺れを選んでクリップに加えましょう。',
        },
        {
          title: '編集できるプロジェクトとして保存',
          text: '保存するとメディアを含む.vbrvファイルができ、いつでも続きから編集できます。「名前を付けて保存」は新しいファイルに移り、「コピーを保存」は今のファイルをそのままに複製だけを残します。',
        },
        {
          title: '書き出す',
          text: '「書き出す」を押し、MP4、透過ProRes 4444 MOV、PNGから選びます。タイムラインの出力範囲だけを書き出すこともできます。',
        },
      ],
    },
    formats: {
      title: 'どの形式で書き出す？',
      cards: [
        { title: 'MP4', text: '投稿や共有に最適です。ほとんどの端末やサービスで再生できます。' },
        {
          title: '透過MOV',
          text: 'ProRes 4444で背景の透明度を保ちます。ほかの編集ソフトで字幕やロゴを重ねるときに使います。',
        },
        {
          title: 'PNG',
          text: '今見ているフレームを、背景が透明な画像1枚として保存します。サムネイルに便利です。',
        },
        {
          title: '.vbrv',
          text: '完成した動画ではなくプロジェクトです。クリップ、エフェクト、メディアが入っていて、再び編集できます。',
        },
      ],
    },
    agents: {
      title: 'AIエージェントでプロジェクトを作る',
      text: 'AIエージェントはプロジェクトをJSONで書き、リンクやファイルで渡せます。下のガイドをエージェントに見せて、作りたい動画を説明してください。',
      link: 'エージェント向けガイド (agents.md)',
    },
    questions: {
      title: 'よくある質問',
      cards: [
        { title: '無料ですか？', text: 'はい。登録は不要で、書き出した動画に透かしも入りません。' },
        {
          title: 'ファイルはアップロードされますか？',
          text: 'いいえ。写真や動画はブラウザーの中で処理され、この端末の外に出ません。',
        },
        {
          title: '長い動画も編集できますか？',
          text: '短い動画向けに作られています。数分までは快適に編集できますが、大きなファイルが多いときはデスクトップアプリのほうが速く動きます。',
        },
        {
          title: 'どのブラウザーを使えばいいですか？',
          text: 'パソコンの最新のChromeまたはEdgeをおすすめします。ほかのブラウザーではMP4を書き出せないことがあります。',
        },
        {
          title: '自動バックアップだけで十分ですか？',
          text: '自動バックアップは、ウィンドウが突然閉じたときのためのものです。ブラウザーのデータを消すと一緒に消えるので、大切な作業は.vbrvファイルに保存してください。',
        },
        {
          title: '機能の提案や不具合の報告はどこにすればいいですか？',
          text: 'このページの上にある「ご意見・ご要望」からお送りください。',
        },
      ],
    },
    noFeedback: 'このエディターを提供している人にお知らせください。',
    maker: '制作元',
  },
};
