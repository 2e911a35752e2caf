/** Every file of the models at their pinned revisions: its size in bytes and its SHA-256. */
export type ModelFiles = Readonly<Record<string, readonly [size: number, sha256: string]>>;

// biome-ignore-start format: one line for each file
export const MODEL_FILES: Readonly<Record<string, ModelFiles>> = {
  'onnx-community/whisper-base': {
    'config.json': [2243, 'f4d0608f7d918166da7edb3e188de5ef1bfe70d9802e785d271fd88111e9cf4b'],
    'generation_config.json': [3832, '61070cf8de25b1e9256e8e102ded49d8d24a8369ed36ef84fdf21549e68125a0'],
    'preprocessor_config.json': [339, 'a6a76d28c93edb273669eb9e0b0636a2bddbb1272c3261e47b7ca6dfdbac1b8d'],
    'tokenizer.json': [2480466, '27fc476bfe7f17299480be2273fc0608e4d5a99aba2ab5dec5374b4482d1a566'],
    'tokenizer_config.json': [282682, '2e036e4dbacfdeb7242c7d4ec4149f4a16e86026048f94d1637e3a8ee9c6a573'],
    'onnx/encoder_model_quantized.onnx': [
      23201314,
      '5862993336bf33acd23736071aae2b32261d3b1b2f37780194460d4ef974dd46',
    ],
    'onnx/encoder_model_fp16.onnx': [
      41332612,
      'ffba51b20185377c1b89362b1128148d0132de936a32b200af973da2a11a5369',
    ],
    'onnx/encoder_model.onnx': [82468078, 'a9f3b752833b49e880dec91ee5b6d936112be7c3ea07c221024ba493439f46fe'],
    'onnx/decoder_model_merged_quantized.onnx': [
      53693315,
      'fa3ef9902734ce5ae6f9ef2bdb2ba9a6c4b5785b09f4f420ce036573dc9d090b',
    ],
    'onnx/decoder_model_merged_q4.onnx': [
      123602419,
      '09f83b71ceedc97dab1d90b914715dc532a646a147abda11d83c64867b7c319c',
    ],
  },
  'onnx-community/whisper-small': {
    'config.json': [2227, '457854d452f17661e197d74aee12b8e74fb75ba30ebfaa7426d0d61ea1e08a18'],
    'generation_config.json': [3893, 'f538b28220c6a6d6f1af1458d4141cacb4ef4963df3de98a19490440c412ddf0'],
    'preprocessor_config.json': [339, 'a6a76d28c93edb273669eb9e0b0636a2bddbb1272c3261e47b7ca6dfdbac1b8d'],
    'tokenizer.json': [2480466, '27fc476bfe7f17299480be2273fc0608e4d5a99aba2ab5dec5374b4482d1a566'],
    'tokenizer_config.json': [282683, '2a4c4281cf9f51ac6ccc406fdc711a087afe6530f671fa7b80953edc498275ce'],
    'onnx/encoder_model_quantized.onnx': [
      92326160,
      'a43a83f3c5361cd591cfa7c36f14b43cf7cb22f47a415cc14a8d557be800fa92',
    ],
    'onnx/encoder_model_fp16.onnx': [
      176607756,
      '5549cd8666ff4b694ceb128bfa48b95bdcceec29075cf2c2212f90002cc058de',
    ],
    'onnx/encoder_model.onnx': [
      352825870,
      'b37cd6625dc36f9178ec7539a1876b9680ea26a910097e092be39dc766320c7b',
    ],
    'onnx/decoder_model_merged_quantized.onnx': [
      156750845,
      'ec07c3cbb64172c39791e26ee870a65ac22b458c36722bfe2776b3dbf741e0c9',
    ],
    'onnx/decoder_model_merged_q4.onnx': [
      233149327,
      '795c61b344576719c2b249cc9911c78b4cc552c8c6a5407be21a3380a0791b13',
    ],
  },
  'onnx-community/whisper-large-v3-turbo': {
    'config.json': [1332, '35cd83669f75bc2867f3b3a4461850392d5e308cd6ea951c3700539883c28df1'],
    'generation_config.json': [3897, '16f95291d2f47c944d3c2b19390bba7965666555c1ea2a0bdc850d1fab45612f'],
    'preprocessor_config.json': [340, '7ccc62c6f2765af1f3b46c00c9b5894426835a05021c8b9c01eecb6dfb542711'],
    'tokenizer.json': [2480617, '6d8cbd7cd0d8d5815e478dac67b85a26bbe77c1f5e0c6d76d1ce2abc0e5f21ca'],
    'tokenizer_config.json': [282843, '844b642c73a91359722f47b35705f7174686df33d252695d8572cf9ac03a6389'],
    'onnx/encoder_model_q4.onnx': [
      424942775,
      '7e64b20dd7b556cb7a2c1c65d9fbf31af985323c006f993d2a9dd10083547d78',
    ],
    'onnx/decoder_model_merged_q4.onnx': [
      334147222,
      '8b933ac24074a24a1635084d06a4ed37e387ef22d980f184a5fc27418e9ceeb8',
    ],
    'onnx/decoder_model_merged_q4f16.onnx': [
      193505017,
      '45981cdd958a4c8e1447839850d2e6e27e30974ccbe31b4a1e5ebe9ad8965a5f',
    ],
  },
  'onnx-community/embeddinggemma-2-ONNX': {
    'config.json': [5031, '8d011bfe08b5e345bbe0b81e5c6fd02c381920b345b986047bc2a33ce7b90d1d'],
    'preprocessor_config.json': [560, '9344893f8d0573a46ebb2ca54c03f56d044cea194c8dcfb1f4d652240ac21daa'],
    'chat_template.jinja': [1016, '4b852efc0b9960283e735363331e6f325b33bc74bdbaa076f595bc4e9b94d85e'],
    'processor_config.json': [1788, '168f6a08522f3ce5dea596d94d003af2fd691742d4f41fe1f9d8cce76bfbf69c'],
    'tokenizer_config.json': [1599, '17bd5d6e9364ca49a534e1502076593317c298d4a663623091ed45388f004874'],
    'tokenizer.json': [32170510, '4d777ef5bdc1aa36227abdfb77c3e49e7b9c892d16e1b6bda41c393504828be4'],
    'onnx/model_q4.onnx': [490742, 'f9eeba97acddf139b8ee2ddf04bc30dceafa88de93fadf74d7644e0d61a477a9'],
    'onnx/model_q4.onnx_data': [
      174028800,
      'c3975f2d1ab7a1878ae31a7d7a9b7804a827aff3800b60dfceafce21cac3df49',
    ],
    'onnx/vision_encoder_q4.onnx': [
      159400,
      '7ea284226d4938f0ad921ab091f1d80a9ca699aa802984ef5cd5eec4f4761d96',
    ],
    'onnx/vision_encoder_q4.onnx_data': [
      108957696,
      '0a9d6c927334f152a33dd90874f65d6ea5228999abe6a450d3f7813677fa704c',
    ],
    'onnx/audio_encoder_q4.onnx': [
      245543,
      'c4cce3370e72262280d00293cac038896050a03a8e9a27e10b061ca97510296e',
    ],
    'onnx/audio_encoder_q4.onnx_data': [
      189075968,
      'ba9328e6341360974083085b44b2bba265003bda564740f7c4c23ed9928f17e2',
    ],
    'onnx/model_q4f16.onnx': [495298, '53feeced79582d661e30adeaa9829cea90d92b1c78347e26fd123773580f71d0'],
    'onnx/model_q4f16.onnx_data': [
      156862464,
      'c39fbaa1fb4221f04beb82786a06b81999c514fd39e84fcd58ef79413c87fa56',
    ],
    'onnx/vision_encoder_q4f16.onnx': [
      150693,
      '55975fba53928162eee37e9eea2a69965c10c0411ed14c24ea149efa55a8aa68',
    ],
    'onnx/vision_encoder_q4f16.onnx_data': [
      97614336,
      '842f996aff092e300c966266ae0cc60771c6ca16282fee04ca83f0f159bc6b33',
    ],
    'onnx/audio_encoder_q4f16.onnx': [
      252538,
      'e61ee0d27a4ee2b13cfa4f6492d6bc9e18d23f998992b31e9c7355be6c028d58',
    ],
    'onnx/audio_encoder_q4f16.onnx_data': [
      170348800,
      '356991f24ed4daee4728997a71fe11b72ebf5c053410ac29c7ce27d0f3fc7655',
    ],
  },
};
// biome-ignore-end format: one line for each file
