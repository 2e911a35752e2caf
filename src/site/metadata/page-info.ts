/** What search engines and link previews read about the pages. Each text is written in its own language. */
import { fallbackLocale, isLanguage, type LanguageCode } from '#core/language/locales.ts';

/**
 * One entry for each language, checked by the compiler: a code added to LanguageCode makes each
 * table of this type an error until it is translated.
 */
type Texts<Entry> = Readonly<Record<LanguageCode, Entry>>;

/**
 * What the tables for the home, download and guide pages have in common. seoHead picks one of the
 * three and reads it as a PageInfo, so a field that it needs for all of them belongs here, while
 * `features` stays with the tables that have it.
 */
export interface PageInfo {
  /**
   * Used for the title element, both link previews and the name in the structured data of the
   * download and guide pages. Write plain characters, since the tags escape them and the JSON must
   * not contain entities.
   */
  readonly title: string;
  /**
   * Has to make sense by itself, as it is shown away from the page. The home page's description
   * also serves the editor.
   */
  readonly description: string;
}

/** Five phrases. */
export const pageInfo: Texts<PageInfo & { name: string; features: readonly string[] }> = {
  ko: {
    name: 'VIMBREL 영상편집기',
    title: '설치 없이 쓰는 무료 온라인 영상편집기 | 자막·모션·투명 영상 - VIMBREL',
    description:
      '브라우저에서 바로 여는 무료 영상편집기. 사진과 영상, 자막, 도형에 움직임과 빛을 더하고 MP4나 투명 MOV로 내보내세요. 파일은 업로드되지 않습니다.',
    features: [
      '여러 트랙의 영상·사진·음성 편집',
      '자막과 텍스트 디자인',
      '모션 효과와 키프레임',
      '빛·광원·그림자 효과',
      'MP4·투명 MOV·PNG·WAV·MP3 내보내기',
    ],
  },
  en: {
    name: 'VIMBREL Video Editor',
    title: 'Free online video editor, nothing to install | Captions, motion, transparent video - VIMBREL',
    description:
      'A free video editor that opens in your browser. Give photos, videos, captions and shapes motion and light, then export MP4 or transparent MOV. Your files are never uploaded.',
    features: [
      'Multitrack editing of video, photos and sound',
      'Captions and text design',
      'Motion effects and keyframes',
      'Light, lamps and shadows',
      'Export to MP4, transparent MOV, PNG, WAV and MP3',
    ],
  },
  ja: {
    name: 'VIMBREL 動画編集',
    title: 'インストール不要の無料オンライン動画編集 | 字幕・モーション・透過動画 - VIMBREL',
    description:
      'ブラウザーですぐに開ける無料の動画編集ツール。写真や動画、字幕、図形に動きと光を加え、MP4や透過MOVで書き出せます。ファイルはアップロードされません。',
    features: [
      '動画・写真・音声のマルチトラック編集',
      '字幕とテキストのデザイン',
      'モーション効果とキーフレーム',
      '光・光源・影の効果',
      'MP4・透過MOV・PNG・WAV・MP3の書き出し',
    ],
  },
};

/** Four phrases about the desktop application. */
export const downloadInfo: Texts<PageInfo & { features: readonly string[] }> = {
  ko: {
    title: '데스크톱 영상편집기 받기 | 큰 영상·폴더 자동 저장·AI 에이전트 - VIMBREL',
    description:
      '큰 영상도 복사하지 않고 그 자리에서 편집하는 VIMBREL 데스크톱 앱. 프로젝트는 내 컴퓨터 폴더에 자동으로 저장되고, AI 에이전트가 함께 편집합니다.',
    features: [
      '큰 영상을 복사 없이 재생·편집',
      '프로젝트 폴더 자동 저장',
      'AI 에이전트와 함께 편집',
      '기기 안에서 하는 AI 검색과 자막',
    ],
  },
  en: {
    title: 'Get the desktop video editor | Large media, folder autosave, AI agents - VIMBREL',
    description:
      'The VIMBREL desktop app edits large videos where they are, without copies. Projects save themselves into a folder on your computer, and AI agents edit along with you.',
    features: [
      'Plays and edits large media without copying it',
      'Saves projects into their folder by itself',
      'Editing together with AI agents',
      'AI search and captions on your own device',
    ],
  },
  ja: {
    title: 'デスクトップ動画編集アプリ | 大きな動画・自動保存・AIエージェント - VIMBREL',
    description:
      '大きな動画もコピーせず、その場で編集できるVIMBRELデスクトップアプリ。プロジェクトはパソコンのフォルダーに自動保存され、AIエージェントも一緒に編集します。',
    features: [
      '大きなメディアをコピーせずに再生・編集',
      'プロジェクトフォルダーへの自動保存',
      'AIエージェントとの共同編集',
      '端末内で動くAI検索と字幕',
    ],
  },
};

/**
 * The texts promise five steps, in Korean and Japanese as well, so a guide with another number of
 * steps needs new descriptions. There is no `features` list, because the structured data of the
 * guide names only the application and its address.
 */
export const guideInfo: Texts<PageInfo> = {
  ko: {
    title: '영상 편집 사용법 | 자르기·속도·자막·MP4 내보내기 - VIMBREL',
    description:
      '영상 가져오기부터 자르기, 속도와 모션 효과, 저장, MP4·투명 MOV 내보내기까지 VIMBREL 영상편집기의 사용법을 다섯 단계로 설명합니다.',
  },
  en: {
    title: 'How to edit a video | Trim, speed, captions, MP4 export - VIMBREL',
    description:
      'Five steps through the VIMBREL video editor: import media, trim and split, change speed and add motion, save your project, and export MP4 or transparent MOV.',
  },
  ja: {
    title: '動画編集の使い方 | カット・速度・字幕・MP4書き出し - VIMBREL',
    description:
      '動画の読み込みからカット、速度とモーション効果、保存、MP4・透過MOVの書き出しまで、VIMBREL動画編集の使い方を5つの手順で説明します。',
  },
};

/**
 * Words for the structured data alone, not for a tag: `browser` becomes the browser requirements
 * on the home page, `desktop` the application's name on the download page.
 */
export const seoText: Texts<{ browser: string; desktop: string }> = {
  ko: {
    browser: 'WebGL2를 지원하는 최신 브라우저가 필요하며, MP4 내보내기에는 WebCodecs가 필요합니다.',
    desktop: 'VIMBREL 데스크톱 앱',
  },
  en: {
    browser: 'Needs a recent browser with WebGL2; exporting MP4 needs WebCodecs.',
    desktop: 'VIMBREL desktop app',
  },
  ja: {
    browser: 'WebGL2に対応した最新のブラウザーが必要です。MP4の書き出しにはWebCodecsが必要です。',
    desktop: 'VIMBRELデスクトップアプリ',
  },
};

/**
 * Only a title, since editHead takes the description from `pageInfo`.
 */
export const editInfo: Texts<{ title: string }> = {
  ko: { title: '편집기 - VIMBREL 영상편집기' },
  en: { title: 'Editor - VIMBREL Video Editor' },
  ja: { title: 'エディター - VIMBREL 動画編集' },
};

/** What stands in the header of the site's pages. */
const siteText: Texts<{ brandSub: string; theme: string }> = {
  ko: { brandSub: '영상편집기', theme: '라이트·다크 전환' },
  en: { brandSub: 'Video Editor', theme: 'Switch light/dark' },
  ja: { brandSub: '動画編集', theme: 'ライト・ダーク切り替え' },
};

/** The entry of a language; English for one that the site doesn't have. */
export function entryFor<Entry>(texts: Texts<Entry>, language: string): Entry {
  // The check also narrows the string to a key of the table. For "fr", which has no entry, the
  // English one is returned instead of undefined, so callers can destructure the result at once.
  // It is the table's own object, not a copy.
  return texts[isLanguage(language) ? language : fallbackLocale];
}

/**
 * Keeps the table private, so that readers from outside get the same fallback to English.
 */
export const siteTextFor = (language: string) => entryFor(siteText, language);
