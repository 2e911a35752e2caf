/*
 * Supplies the text of several panels: AI activity, AI search, automatic subtitles, editing by
 * script, timeline search, audio tracks and the master output. Labels, hints and longer
 * explanations sit side by side, and the explanations often quote a label by its translated name.
 * Those quoted names tie entries together, also across catalogs, because a user must find the same
 * words on the control. English and Japanese follow the meaning rather than the Korean wording:
 * 임베딩, for example, becomes “analyze” and 分析.
 */
import type { Texts } from './texts.ts';

/**
 * Rename a label together with the texts that quote it. “AI search mode” is quoted in the hint
 * about starting analysis, “Balanced” in the note on speech models, and “Mute”, “Solo” and “Voice”
 * in the track hint, whose labels are in the mixer catalog. One key is in double quotes because it
 * contains single quotes. Model sizes, the -1 dBFS ceiling and the LUFS targets are plain text in
 * all three languages; editing them changes no setting. Statements that media stays on the device
 * are likewise only words here, so they must be kept in step with what the program does.
 */
export const panels: Texts = {
  'AI 작업 기록': ['AI activity', 'AI作業記録'],
  뷰어: ['Viewer', 'ビューアー'],
  '⧉ 창으로 분리': ['⧉ Detach panel', '⧉ ウィンドウに分離'],
  '선택한 항목을 크게 보는 뷰어': ['Show the selected entry large', '選択した項目を大きく表示するビューアー'],
  '연결된 AI(Claude Code·Codex 등)가 본 화면과 바꾼 내용이 여기에 쌓입니다. 내 재생 위치와 선택은 바뀌지 않습니다.':
    [
      'What the connected AI (Claude Code, Codex and others) looks at and changes is listed here. Your playhead and selection stay as they are.',
      '接続したAI（Claude Code・Codexなど）が見た画面と変更した内容がここに集まります。再生位置と選択は変わりません。',
    ],
  '에이전트 작업 폴더 준비…': ['Prepare agent workspace…', 'エージェントの作業フォルダーを準備…'],
  '작업 폴더 열기': ['Show workspace', '作業フォルダーを開く'],
  '시작 안내 복사': ['Copy startup instructions', '開始の案内をコピー'],
  '새 활동이 오면 자동으로 펼치기': ['Open when there is new activity', '新しい活動があれば自動で開く'],
  '목록 폭 조절': ['Resize the list', 'リストの幅を調整'],
  '사진과 영상은 보이는 내용으로, 소리는 말과 소리로 찾습니다. EmbeddingGemma 2 모델(Apache 2.0)과 실행 파일을 앱 폴더에 한 번 내려받아 SHA-256으로 확인하며, 분석은 이 기기에서만 하고 밖으로 보내지 않습니다.':
    [
      'Finds images and videos by what they show, and audio by speech and sound. The EmbeddingGemma 2 model (Apache 2.0) and its runtime are downloaded once into the app folder and verified by SHA-256. Everything is analyzed on this device and never sent anywhere.',
      '画像と動画は写っている内容で、音声は言葉と音で探します。EmbeddingGemma 2モデル（Apache 2.0）と実行ファイルを一度だけアプリのフォルダーにダウンロードし、SHA-256で確認します。分析はこのデバイスだけで行い、外には送りません。',
    ],
  '임베딩을 시작하면 아직 분석하지 않은 에셋과 앞으로 추가할 에셋을 분석합니다. 그 뒤 AI 검색 버튼이나 Enter로 찾습니다.':
    [
      'With “AI search mode” on, all assets are analyzed, and later each one that you add. Then search with “AI search” or Enter.',
      '「AI検索モード」をオンにすると、まだ分析していないアセットとこれから追加するアセットを分析します。その後、「AI検索」かEnterで探します。',
    ],
  'AI 검색 모드': ['AI search mode', 'AI検索モード'],
  '켜면 새 사진·영상·소리를 뒤에서 자동으로 임베딩하고 AI 검색과 장면 검색을 쓸 수 있습니다. 끄면 기기에서 임베딩하지 않아 자원을 아낍니다.':
    [
      'On: new images, videos and audio are analyzed in the background, and AI search and scene search work. Off: nothing is analyzed on this device, which saves resources.',
      'オンにすると新しい画像・動画・音声をバックグラウンドで自動的に分析し、AI検索とシーン検索を使えます。オフにするとデバイスで分析を行わず、負荷を抑えます。',
    ],
  '한 번에 분석할 사진·프레임 수': ['Images and frames analyzed at once', '一度に分析する画像・フレームの数'],
  중지: ['Stop', '停止'],
  '다시 임베딩': ['Analyze again', 'もう一度分析'],
  '자동 자막': ['Automatic subtitles', '自動字幕'],
  '클립:': ['Clip:', 'クリップ:'],
  '음성 인식 모델': ['Speech recognition model', '音声認識モデル'],
  '빠름 · Whisper base (약 195 MB)': [
    'Fast · Whisper base (about 195 MB)',
    '速い · Whisper base（約195 MB）',
  ],
  '균형 · Whisper small (약 440 MB)': [
    'Balanced · Whisper small (about 440 MB)',
    'バランス · Whisper small（約440 MB）',
  ],
  '정확 · Whisper large-v3 turbo (약 650 MB, WebGPU 필요)': [
    'Accurate · Whisper large-v3 turbo (about 650 MB, needs WebGPU)',
    '正確 · Whisper large-v3 turbo（約650 MB、WebGPUが必要）',
  ],
  언어: ['Language', '言語'],
  '자동 감지': ['Detect automatically', '自動検出'],
  한국어: ['Korean', '韓国語'],
  영어: ['English', '英語'],
  일본어: ['Japanese', '日本語'],
  중국어: ['Chinese', '中国語'],
  '한 자막 최대 글자 수': ['Maximum characters per subtitle', '1つの字幕の最大文字数'],
  '처음 한 번 모델을 내려받아 앱에 설치하고, 다음부터는 네트워크 없이 씁니다. 소리는 기기 밖으로 보내지 않습니다. 한국어는 균형 이상을 권장합니다.':
    [
      'The model is downloaded once and installed in the app; after that it works offline. Audio never leaves this device. For Korean, “Balanced” or better is recommended.',
      '最初に一度だけモデルをダウンロードしてアプリに入れ、次からはネットワークなしで使います。音声をデバイスの外に送ることはありません。韓国語には「バランス」以上をおすすめします。',
    ],
  '이 기기에서는 WebGPU를 쓸 수 없어 CPU로 실행합니다. 느릴 수 있습니다.': [
    'WebGPU is not available on this device, so it runs on the CPU and may be slow.',
    'このデバイスではWebGPUを使えないため、CPUで実行します。遅いことがあります。',
  ],
  '만든 자막': ['Created subtitles', '作成した字幕'],
  '아직 타임라인에 넣지 않았습니다. 시간을 누르면 들어 볼 수 있고, 문구를 고치거나 ×로 뺄 수 있습니다.': [
    'Not on the timeline yet. Click a time to listen; correct the words, or drop a subtitle with ×.',
    'まだタイムラインに入れていません。時間を押すと聞くことができ、文を直したり×で外したりできます。',
  ],
  '자막 만들기': ['Create subtitles', '字幕を作る'],
  '대본으로 편집': ['Edit by script', '台本で編集'],
  받아쓰기: ['Transcribe', '書き起こす'],
  '찾을 말 (예: 음, 어)': ['Words to find (e.g. um, uh)', '探す言葉（例: えーと、あの）'],
  '찾을 말': ['Words to find', '探す言葉'],
  '찾은 문장 모두 지우기 표시': ['Mark all found sentences for deletion', '見つけた文をすべて削除対象にする'],
  '표시 모두 해제': ['Clear all marks', '印をすべて外す'],
  대본: ['Script', '台本'],
  '문장을 누르면 지울 문장으로 표시하고, 시간을 누르면 그 문장을 들어 봅니다. 잘린 자리는 가장 조용한 순간에 맞춥니다.':
    [
      'Click a sentence to mark it for deletion, or its time to hear it. Cuts move to the quietest moment.',
      '文を押すと削除する文として印を付け、時間を押すとその文を聞きます。切れ目は一番静かな瞬間に合わせます。',
    ],
  '표시한 문장만 지우고 남은 부분은 원래 시간에 둡니다.': [
    'Deletes only the marked sentences; the rest stays at its original time.',
    '印を付けた文だけを消し、残りは元の時間に置きます。',
  ],
  '지우기 (자리 유지)': ['Delete (keep positions)', '削除（位置を保つ）'],
  '표시한 문장을 지우고 남은 부분을 클립 시작부터 이어 붙입니다.': [
    'Deletes the marked sentences and joins the rest from the start of the clip.',
    '印を付けた文を消し、残りをクリップの始まりからつなげます。',
  ],
  '지우고 붙이기': ['Delete and close gaps', '削除して詰める'],
  '타임라인 AI 검색': ['Timeline AI search', 'タイムラインAI検索'],
  '화면에 보이는 요소와 장면을 찾습니다. 자동으로 분석하지 않으니 검색하기 전에 색인을 업데이트하세요. 말과 소리는 구간별로 찾아 들어 볼 수 있습니다.':
    [
      'Finds things and scenes that are seen. Nothing is analyzed automatically, so update the index before you search. Speech and sounds are found too, and you can listen to them.',
      '画面に見える要素とシーンを探します。自動では分析しないので、検索の前に索引を更新してください。言葉と音は区間ごとに探して聞くことができます。',
    ],
  '예: 노을 지는 바다 앞을 걷는 사람': [
    'e.g. a person walking by the sea at sunset',
    '例: 夕焼けの海の前を歩く人',
  ],
  '찾을 장면': ['Scene to find', '探すシーン'],
  검색: ['Search', '検索'],
  '색인 업데이트': ['Update index', '索引を更新'],
  '처음에는 AI 모델을 내려받으며, 분석은 이 기기에서 합니다.': [
    'The AI model is downloaded the first time; analysis runs on this device.',
    '最初にAIモデルをダウンロードします。分析はこのデバイスで行います。',
  ],
  '오디오 트랙': ['Audio track', 'オーディオトラック'],
  "트랙마다 볼륨·좌우 위치를 정하고, 소리 끄기·솔로(이 트랙만 듣기)로 골라 들을 수 있습니다. 역할이 '음성'인 트랙의 말소리에 맞춰 덕킹(말할 때 줄이기) 효과가 동작합니다.":
    [
      'Set each track’s volume and pan, and choose what you hear with “Mute” and “Solo” (this track only). Ducking lowers sound while someone speaks on a track with the role “Voice”.',
      'トラックごとに音量・左右位置を決め、「ミュート」・「ソロ」（このトラックだけ聞く）で聞き分けられます。役割が「音声」のトラックの話し声に合わせてダッキング（話すとき下げる）が働きます。',
    ],
  마스터: ['Master', 'マスター'],
  '모든 소리를 합친 뒤 적용합니다. 미리보기와 내보내기에 똑같이 들어갑니다.': [
    'Applied after all sound is mixed, both in the preview and in the export.',
    'すべての音を合わせた後に適用します。プレビューと書き出しに同じように入ります。',
  ],
  '마스터 볼륨': ['Master volume', 'マスター音量'],
  '리미터 (피크를 -1 dBFS 아래로 눌러 찢어지는 소리를 막음)': [
    'Limiter (holds peaks under -1 dBFS so loud parts do not distort)',
    'リミッター（ピークを-1 dBFS以下に抑えて音割れを防ぐ）',
  ],
  '음량 맞추기': ['Match loudness', '音量を合わせる'],
  '목표 음량': ['Target loudness', '目標の音量'],
  '-14 LUFS · 유튜브·스트리밍': ['-14 LUFS · YouTube and streaming', '-14 LUFS · YouTube・ストリーミング'],
  '-16 LUFS · 팟캐스트·모바일': ['-16 LUFS · Podcasts and mobile', '-16 LUFS · ポッドキャスト・モバイル'],
  '-23 LUFS · 방송(EBU R128)': ['-23 LUFS · Broadcast (EBU R128)', '-23 LUFS · 放送（EBU R128）'],
  '출력 구간 측정해서 맞추기': ['Measure output range and match', '出力範囲を測って合わせる'],
  '출력 구간의 소리를 내보내기와 같은 방식으로 합쳐 통합 음량을 잰 뒤, 목표에 맞게 마스터 볼륨을 정합니다.': [
    'Mixes the output range as the export does, measures its integrated loudness and sets the master volume to reach the target.',
    '出力範囲の音を書き出しと同じ方法で合わせて統合音量を測り、目標に合わせてマスター音量を決めます。',
  ],
  '재생 중 측정': ['Measured while playing', '再生中の測定'],
  순간: ['Momentary', '瞬間'],
  단기: ['Short-term', '短期'],
  통합: ['Integrated', '統合'],
  피크: ['Peak', 'ピーク'],
  '리미터 감소': ['Limiter reduction', 'リミッターの低減'],
};
