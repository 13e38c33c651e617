import { recordedType } from '../../../shell/device/record';

/** Elements of a WebM file, as https://www.matroska.org/technical/elements.html lists them. */
const ID = {
  ebml: 0x1a45dfa3,
  segment: 0x18538067,
  info: 0x1549a966,
  duration: 0x4489,
  tracks: 0x1654ae6b,
  trackNumber: 0xd7,
  trackType: 0x83,
  cluster: 0x1f43b675,
  clusterTime: 0xe7,
  simpleBlock: 0xa3,
  cues: 0x1c53bb6b,
  cuePoint: 0xbb,
  cueTime: 0xb3,
  cueTrackPositions: 0xb7,
  cueTrack: 0xf7,
  cueClusterPosition: 0xf1,
};

const VIDEO_TRACK = 1;
const KEY_FRAME_FLAG = 0x80;
/** An element's id and size take up to 12 bytes, and the head of a block 4. */
const LONGEST_HEAD = 16;

type Bytes = Uint8Array<ArrayBuffer>;

/**
 * Makes one file of a recorder's chunks. What a browser records as WebM has neither a length nor an index, so no player can
 * wind it: this reads the chunks as they come, and in the end puts another head before them. That takes no time, however long
 * the recording is, and no second copy of it. `keep` may give another copy of a chunk to use in its place.
 */
export function createVideoFile(recorder: Pick<MediaRecorder, 'mimeType'>, keep = async (chunk: Blob) => chunk) {
  const chunks: Blob[] = [];
  const index = createIndex();
  let indexing = Promise.resolve();
  let begin = () => {};

  return {
    /** Resolves with the first chunk. */
    begun: new Promise<void>((resolve) => (begin = resolve)),
    add(chunk: Blob) {
      const position = chunks.push(chunk) - 1;
      begin();
      void keep(chunk).then((copy) => {
        chunks[position] = copy;
      });
      if (recordedType(chunks, recorder) !== 'video/webm') return;
      indexing = indexing.then(async () => index.add(new Uint8Array(await chunk.arrayBuffer())));
    },
    async finish() {
      const whole = new Blob(chunks, { type: recordedType(chunks, recorder) });
      return indexing.then(
        () => index.apply(whole),
        () => whole, // better one that cannot be wound than none
      );
    },
  };
}

function createIndex() {
  /** Begins at `position` of the file; its first `skipped` bytes are of no interest, and may not be there yet. */
  let unread: Bytes = new Uint8Array();
  let position = 0;
  let skipped = 0;
  /** The contents of what stands before the first cluster. */
  const head = new Map<number, Bytes>();
  let videoTrack = 0;
  let firstCluster = 0;
  let cluster = 0;
  let clusterTime = 0;
  let duration = 0;
  /** The first key frame of each cluster. Clusters go by their positions in the file. */
  const keyFrames = new Map<number, number>();

  function add(chunk: Bytes) {
    unread = concat(unread, chunk);
    let at = skipped;
    while (at + LONGEST_HEAD <= unread.length) {
      const { id, start, end } = readElement(unread, at);
      if (id === ID.segment || id === ID.cluster) {
        if (id === ID.cluster) cluster = position + at;
        firstCluster ||= cluster;
        at = start; // what it holds comes next
        continue;
      }
      const isHead = id === ID.ebml || id === ID.info || id === ID.tracks;
      if (isHead && end > unread.length) break;
      const content = unread.subarray(start, end);
      if (isHead) head.set(id, content.slice());
      if (id === ID.tracks) videoTrack = findVideoTrack(content);
      if (id === ID.clusterTime) clusterTime = readNumber(content);
      if (id === ID.simpleBlock) addBlock(content);
      at = end;
    }
    const read = Math.min(at, unread.length);
    unread = unread.slice(read);
    position += read;
    skipped = at - read;
  }

  function addBlock(block: Bytes) {
    const [track = 0, high = 0, low = 0, flags = 0] = block;
    const time = clusterTime + (((high << 24) >> 16) | low); // a signed number of two bytes
    duration = Math.max(duration, time);
    if ((track & 0x7f) === videoTrack && flags & KEY_FRAME_FLAG && !keyFrames.has(cluster)) keyFrames.set(cluster, time);
  }

  /** The recording with its length and index; as it is, if it was no WebM. */
  function apply(recording: Blob): Blob {
    const [ebml, info, tracks] = [head.get(ID.ebml), head.get(ID.info), head.get(ID.tracks)];
    if (!ebml || !info || !tracks || !firstCluster) return recording;
    const about = concat(element(ID.info, info, element(ID.duration, float(duration))), element(ID.tracks, tracks));
    const writeCues = (clustersAt: number) =>
      element(ID.cues, ...Array.from(keyFrames, ([cluster, time]) => cuePoint(time, videoTrack, clustersAt + cluster - firstCluster)));
    const clustersAt = about.length + writeCues(0).length;
    const clusters = recording.slice(firstCluster);
    const segment = elementHead(ID.segment, clustersAt + clusters.size);
    return new Blob([element(ID.ebml, ebml), segment, about, writeCues(clustersAt), clusters], { type: recording.type });
  }

  return { add, apply };
}

const cuePoint = (time: number, track: number, position: number) => {
  const where = element(ID.cueTrackPositions, element(ID.cueTrack, integer(track)), element(ID.cueClusterPosition, integer(position)));
  return element(ID.cuePoint, element(ID.cueTime, integer(time)), where);
};

function findVideoTrack(tracks: Bytes) {
  for (let at = 0; at < tracks.length; ) {
    const entry = readElement(tracks, at);
    const fields = new Map<number, number>();
    for (let inside = entry.start; inside < entry.end; ) {
      const { id, start, end } = readElement(tracks, inside);
      if (end - start <= 8) fields.set(id, readNumber(tracks.subarray(start, end)));
      inside = end;
    }
    if (fields.get(ID.trackType) === VIDEO_TRACK) return fields.get(ID.trackNumber) ?? 0;
    at = entry.end;
  }
  return 0;
}

/** An element's id, and where its content lies. The leading zeros of an id and of a size tell how long they are. */
function readElement(bytes: Bytes, at: number) {
  const lengthAt = (from: number) => Math.clz32(bytes[from] ?? 0) - 23;
  const sizeAt = at + lengthAt(at);
  const start = sizeAt + lengthAt(sizeAt);
  const firstDigits = (bytes[sizeAt] ?? 0) & (0xff >> (start - sizeAt)); // without the mark that ends the zeros
  return { id: readNumber(bytes.subarray(at, sizeAt)), start, end: start + readNumber(bytes.subarray(sizeAt + 1, start), firstDigits) };
}

const readNumber = (bytes: Bytes, firstDigits = 0) => bytes.reduce((number, byte) => number * 256 + byte, firstDigits);

const element = (id: number, ...contents: Bytes[]) => {
  const content = concat(...contents);
  return concat(elementHead(id, content.length), content);
};

function elementHead(id: number, size: number) {
  const sizeBytes = integer(size);
  sizeBytes[0] = 1; // no leading zeros but seven: eight bytes long
  return concat(integer(id).slice(-Math.ceil(Math.log2(id) / 8)), sizeBytes);
}

function integer(value: number): Bytes {
  const view = new DataView(new ArrayBuffer(8));
  view.setBigUint64(0, BigInt(value));
  return new Uint8Array(view.buffer);
}

function float(value: number): Bytes {
  const view = new DataView(new ArrayBuffer(8));
  view.setFloat64(0, value);
  return new Uint8Array(view.buffer);
}

function concat(...parts: Bytes[]): Bytes {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}
