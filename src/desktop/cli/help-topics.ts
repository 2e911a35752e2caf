/**
 * Holds the help texts of the tool as one read-only map from topic to text, filled once when the
 * module loads. Most topics are named after a command, because a failure over wrong arguments
 * sends the reader to the help of that command; others, such as effects and reframe, are parts of
 * a patch that need room of their own. The texts are template literals, so their line breaks and
 * leading spaces are part of what is returned, and a backtick or a dollar sign with a brace inside
 * them would have to be escaped. A topic without an entry gives undefined.
 */
const WHOLE_DOCUMENT = `vimbrel compare <proposal.json> --folder <workdir> --project-id <projectId> --revision <diskRevision>
vimbrel apply <proposal.json> (the same options) (--comparison <comparisonId> | --no-compare)
Puts a whole document in the project's place; vimbrel patch does with less. vimbrel state tells workdir, projectId and
diskRevision. Begin with "project" of vimbrel project inspect, and keep all its assets. compare draws before and after,
with --time or --from, --to and --count, and changes nothing; apply takes the file that was compared, unchanged.`;

/** What each command of the tool takes and returns, by topic. Lines are at most about 120 characters long. */
export const HELP_TOPICS: ReadonlyMap<string, string> = new Map([
  [
    'patch',
    `vimbrel patch <ops.json | - | '[{"op":…}]'> (--compare | --comparison <id> | --no-compare | --dry-run) [--project <file.vbrv>]
Operations, by id on the current revision (a JSON array):
  {"op":"set","clip":"id","value":{"placement":{"x":40}}}   also "track" or "effect"; objects merge, arrays replace, null deletes
  {"op":"set","project":true,"value":{"durationInFrames":300}}   canvas size, fps, length, output, master, name
  {"op":"add","clip":{"src":"media/a.png","timing":{"start":1,"end":3}},"before":"track-id"}   or "after"
  {"op":"add","track":{"name":"Titles"},"after":"track-id"}
  {"op":"add","effect":{"at":0,"duration":0.5,"effect":{"preset":"enter"}},"to":"clip-id"}
  {"op":"effects","clip":"id","effects":[{"at":0,"duration":1,"effect":{"preset":"zoom"}}]}   replaces all its ranges
  {"op":"move","clip":"id","by":1.5}   or "to": seconds, and/or "track": another track
  {"op":"remove","clip":"id"}   or "track" or "effect"; "cascade":true also removes the clips inside
  {"op":"remove","clip":"id","ripple":true}   later clips of the track close up; {"tracks":"all"} or [ids] for other tracks too
  {"op":"add","marker":{"time":2,"name":"Beat"}}   {"op":"set","marker":"m1","value":{"time":3}}   {"op":"remove","marker":"m1"}
  {"op":"move","clip":"id","toMarker":"m1"}
  {"op":"transition","from":"id","to":"id","type":"dissolve","duration":0.5}   slide-left|right|up|down, push-left|right|up|down;
    the later clip moves earlier, with its sound, so that both overlap; what comes after it doesn't follow,
    but a row of transitions, listed from first to last, draws each clip up to the one before;
    {"op":"transition","to":"id","clear":true} removes it
  {"op":"freeze","clip":"id","at":2,"duration":1}   splits a video at that second and holds its frame
  {"op":"set","clip":"id","value":{"video":{"reverse":true}}}   plays backwards, its sound clip forwards; "freeze": source second holds one frame
  {"op":"close-gap","track":"id","at":4}   the gap at that second; without "at" every gap between clips
  {"op":"contour","clip":"id","style":"outline"}   a shape along the outline of a PNG or transparent video; or "silhouette"
  {"op":"reframe","width":1080,"height":1920}   another canvas; see vimbrel help reframe
  {"op":"shift","tracks":["id"],"x":0,"y":120}   canvas pixels; or "clips"
  {"op":"add","clip":{"rect":{"x":0,"y":0,"width":640,"height":80,"fill":"#000000","opacity":0.5}}}   canvas pixels from the top left
A clip added without "trackId" gets its own track in front of all others; "before" puts a new track behind the named one
(drawn under it), "after" in front of it. Clips that follow each other, such as captions, share one: give all of them the
same "trackId", which need not exist yet.
Scenes: "scene":"id" with "op" register (take in its clips), store (into the library), transform ("value": rectangle),
set, move ("by" or "to") or remove; {"op":"add","scene":{"id","name","start","end"}}; {"op":"place-scene","asset":"id","at":5}.
Effects: vimbrel help effects. A clip with the "src" of a library asset takes its name, size and video facts.
A video with sound becomes two clips, <id> and <id>-audio on a track of its own. Volume, fades and pitch are set on the
second one; trims ("video":{"start","end","speed"}) and "timing" on both. "move", "transition" and "freeze" on the first take the
second along, unless the same patch moves that too.
"placement": x and y are canvas pixels from the centre, y downwards; scale 1 fits the picture in 80 % of the canvas; also
scaleX, scaleY, rotation (degrees), flipX, flipY. Leave scale out on a text: its fontSize counts canvas pixels then.
"text" is a string (only the words change) or {"content":"…", …} with its style.
Effect ranges count in "at" and "duration" from their clip's start, so they follow it; those written with "start" and
"end" are timeline seconds: when you set a clip's "timing" yourself, move them too, since a range outside its clip fails
validation ("move" does it for you).
--dry-run only validates; --compare draws before and after and changes nothing; --comparison <id> applies exactly what
was compared; --no-compare applies at once. "summary" has a line for every change.
When the person changed the project meanwhile, the same operations are applied to the new revision; a bound comparison
must be made again.`,
  ],
  [
    'assets',
    `vimbrel assets list [--kind image|video|audio|font] [--unused] [--name words] [--brief]
vimbrel assets search <words…> [--limit n] [--kind image|video|audio]   by visual content, speech and sounds (AI search)
vimbrel assets inspect|preview <id> · import <file> [--name n] · replace <id> <file> · export <id> --output <file>
vimbrel assets remove <id> [--wait]   asks the person; denied means keep the asset and stop
Use asset.src from import or list in a clip patch, and the asset.id of a font as the fontFamily of a text.`,
  ],
  [
    'state',
    `vimbrel state [--brief]
--brief keeps the revisions, whether the editor is ready, the playhead, the selection and every clip's id, name, kind,
track and times.
"duration" is the timeline length in seconds (durationInFrames / fps); it grows when clips reach past it.
"output" is the range that an export renders; a clip may end past output.end and is then not exported.
Without --brief every clip setting is shown as the editor loaded it, but the styles of texts and shapes: those are in
vimbrel project inspect --clip <id>.`,
  ],
  [
    'frame',
    `vimbrel frame <seconds> [--frame n] [--width px] [--transparent] [--revision <hash>]
One frame, 960 px on its long side, which --width sets (up to 3840). Written as renders/frame-*.png, its path is in the answer.
--revision draws an earlier saved revision (baseRevision of a patch result, kept while the app runs) without opening it:
compare before and after without a backup copy.`,
  ],
  [
    'layout',
    `vimbrel layout <seconds> [--all]
Every clip visible at that moment, front to back: id, name, kind, track, box [left, top, right, bottom] in canvas pixels
(the box around it when rotated), shown (0–1 of it inside the canvas and its group), cut (edges cut off: left, top,
right, bottom), group, and opacity when below 1. --all adds clips that cannot be seen.
Computed from the saved document the way the renderer draws it: place clips by numbers, then check with a frame.`,
  ],
  [
    'reframe',
    `{"op":"reframe","width":W,"height":H,"from":{x,y,width,height},"to":{x,y,width,height},"cover":{"fill":"#000000"}}
The canvas becomes W×H. What "from" showed (old canvas pixels from the top left; default the whole old canvas) is shown
inside "to" (new canvas pixels; default "from" fitted and centred).
To fill the new canvas without empty bands, give "from" the proportions of the new canvas.
One map moves every clip, group member, group frame and pixel-valued effect field: arrangement and relative sizes stay,
and text keeps its line breaks: {"op":"set","clip":"id","value":{"text":{"layoutWidth":null}}} lays it out for the new canvas.
"cover" adds a track of rectangles over the canvas outside "to", in front of everything unless "before" or "after" (a
track id) says otherwise.
Example: the 4:3 centre of a 1920×1080 edit in the middle of a 9:16 canvas, with the subtitles lower:
[{"op":"reframe","width":1080,"height":1920,"from":{"x":240,"y":0,"width":1440,"height":1080},"to":{"x":0,"y":555,"width":1080,"height":810},"cover":{"before":"subtitles"}},
 {"op":"shift","tracks":["subtitles"],"y":120}]
Comparisons show both canvas sizes side by side; vimbrel layout then gives each clip's new box.`,
  ],
  [
    'sheet',
    `vimbrel sheet [from] [to] [--every s | --count n] [--cols n] [--width px]
A contact sheet 1200 px wide (--width 640–2560), each frame labelled with time and frame number.`,
  ],
  [
    'audio',
    `vimbrel audio [clip…] [--axis relative|timeline] [--from s --to s] [--loudness]
Waveform rows of sounding clips; --loudness adds LUFS of the mix and of each clip.
Each clip has heardLufs, as it is heard in the film (compare these when you mix), and lufs, the same at volume 1 without
fades, curves and ducking. peakDb counts those, too, but not what its track and sound effects do.`,
  ],
  [
    'media',
    `vimbrel media [name…] [--frames n] [--cols n]
The library's pictures, films and sounds on one labelled sheet, or those whose names or ids you give. --frames 4 shows each
film at four moments. It is written as renders/media*.png, and the answer lists each asset with its size and length.`,
  ],
  [
    'show',
    `vimbrel show <seconds> [--note text]
Points a moment out to the person: a picture of it with your note appears in the AI panel, and they go there if they want
to. The playhead stays where it is.`,
  ],
  [
    'export',
    `vimbrel export --format mp4|prores-mov|png-zip|wav|mp3 [--background #rrggbb]
Exports the open project's current saved revision (target in the answer); --project-id/--revision pin another.
What is rendered is the project's "output" range. An MP4 has no transparency: what nothing covers becomes white, or the
colour of --background.
Look at that revision first with sheet or frame, and with audio when it has sound. The file lies in the app's cache:
copy it to where it is wanted.`,
  ],
  [
    'effects',
    `{"at":seconds from the clip start,"duration":seconds,"effect":{"preset":"zoom","zoomTo":1.2}}
"effects" replaces all ranges of a clip, "add" with "effect" and "to" adds one; "set" and "remove" go by the range's id.
Picture presets: enter, exit (transitionMotion: fade, pop, slide, slide-top, slide-left, slide-right, slide-top-left,
slide-top-right, slide-bottom-left, slide-bottom-right), wobble, wobble-v2, float, shake, zoom, rotate, move,
frameZoom (pan and zoom inside the picture), pin, blur, trail, sprite, light, textStyle,
shapeStyle (also the opacity of any clip: shapeFillOpacityFrom, shapeFillOpacityTo),
key (chroma key: keyColor "#rrggbb", keySimilarity, keySmoothness, keySpill, each 0–1),
color (brightness, contrast, temperature, tint -1–1; saturation 0–2; hue -180–180).
Sound presets: duck, gate, eq, compressor, reverb. vimbrel help effects <preset> lists the fields of one.
enter ranges start with their clip and exit ranges end with it, so only their duration counts.
state and project inspect --clip mark ranges that do not render ("active":false).
Example: fade a clip of 7 s out over its last 0.8 s:
[{"op":"add","to":"clip-id","effect":{"at":6.2,"duration":0.8,"effect":{"preset":"exit","transitionMotion":"fade"}}}]
Keyframes stand in "animation", by channel: "zoom" of zoom, "rotation" of rotate (degrees), "progress" of move (0–1 of its
way), "blur" of blur, "shapeFillOpacity" of shapeStyle; color and key have one for each of their numbers. With the range's
length as "animationDuration", its last frame shows the key at that second, and so does what follows. Example: a logo pops up:
[{"op":"add","to":"clip-id","effect":{"at":0,"duration":1,"effect":{"preset":"zoom","animationDuration":1,
 "animation":{"zoom":[{"time":0,"value":0.2,"curve":"easeOut"},{"time":0.6,"value":1.2},{"time":1,"value":1}]}}}}]`,
  ],
  [
    'timeline',
    `vimbrel timeline index [--side 256|384] [--sample-fps 0.5|1]
vimbrel timeline status | cancel
vimbrel timeline search <query> [--kind scene|group|clip|all] [--limit 10]
vimbrel timeline seek <kind> <id> --time <target-local seconds>
The saved project is indexed only when you ask for it. status reports progress, completed, changed and missing samples,
timings and lastError.
Results come apart as elementMatches (source pictures), sceneMatches (isolated composites) and audioMatches (direct audio
embeddings); membershipPath lists the scenes and groups around a match. A search never creates picture vectors.
seek --revision takes a result's revision: a project that changed since is not searched by old times.
Audio is heard in 16 kHz mono windows of 10 s, one every 5 s, mapped through trims, speed, loops and the bounds of scenes and
groups. Muted, reversed and frozen sound is left out. Nothing is transcribed, and words have no times.
The audio model is installed by the first index that needs it; the settings of the asset search stay as they are.`,
  ],
  [
    'schema',
    `vimbrel schema [project | clip | effect | text | shape | placement | track]
The JSON schema of a project that you write, or of one part of it. It needs no open project.
project and clip are very long, since they hold every effect: vimbrel help effects <preset> lists the fields of one.`,
  ],
  ['compare', WHOLE_DOCUMENT],
  ['apply', WHOLE_DOCUMENT],
  [
    'search',
    `vimbrel assets search <words…> [--limit n] [--kind image|video|audio]
Needs the person to have started embedding once (asset panel ⋯ > AI search). complete:false means run it again.`,
  ],
]);
