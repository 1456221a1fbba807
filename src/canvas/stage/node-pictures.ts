import type { NodeRecord } from '../../contract/canvas-state';
import type { MediaTransform, Picture, Size } from './media/pictures';

/** A node in the list of the canvas's pictures. */
interface ListedPicture {
  title: string;
  /** In a few words, below the title. */
  detail: string;
  /** What a search finds it by, beside its label, its room and its id. */
  words: string[];
  /** What a downloaded copy is called. */
  fileName: string;
  /** It stands for one of the favourites without being one. */
  hasFavorite?: boolean;
}

/** One of the pictures that the viewer shows of a node. */
interface ViewedPicture {
  label: string;
  /** What there is to say of it beside its size. */
  detail?: string;
  /** Of a node with several results, which of them. */
  resultIndex?: number;
  /** Of a picture that is merged into the node: its own room, and whether it is a final one. */
  room?: string;
  isFinal?: boolean;
}

/** What a record tells of the picture that its node would stand for. */
export interface RecordedPicture {
  /** As `picture` answers it. */
  source: string;
  label: string;
  turned: MediaTransform;
  /** As it is stored; undefined where nobody has noted it. */
  size?: Size | undefined;
  room: string;
  isFinal: boolean;
  isFavorite: boolean;
  /** What a search finds it by, beside its label and its room. */
  words: readonly string[];
}

/** A picture that is made when it is wanted. */
export interface MadePicture {
  /** Another one for every other picture. */
  version: string;
  /**
   * Makes it of what the node was when it was asked: an address or a data URL. Its full size will always do; where `pixels`
   * are given, no more are needed on the longer side.
   */
  make(pixels?: number): Promise<string>;
}

/** What a kind whose nodes show pictures, or stand for one, tells of them. */
export interface NodePictures<Live> {
  /**
   * The picture that the node stands for: the name of a stored file, or an address; empty without one. `resultIndex`
   * asks a node that has several for another than the one that it shows.
   */
  picture(node: Live, resultIndex?: number): string;
  /** The full size of that picture, where the node knows it. */
  fullSize?(node: Live): Size | undefined;
  /** How the picture is turned where it is not turned with the node. */
  turned?(node: Live, resultIndex?: number): MediaTransform | undefined;
  /** The picture of a node that is not on the canvas now, because another stands in its place. */
  recorded?(record: NodeRecord): RecordedPicture;
  /** What the node shows as its picture now, the placeholder included. Kinds that show pictures have this and `showElement`. */
  element?(node: Live): Picture | undefined;
  /** Shows the same picture sharper or less sharp. The first one settles the size of a card whose record has none. */
  showElement?(node: Live, picture: Picture): void;
  /**
   * What others get of the node in place of that picture, such as a photograph with all that was drawn on it: on their
   * cards, and when it leaves the canvas. Undefined where the picture itself will do.
   */
  handedOn?(node: Live, resultIndex?: number): MadePicture | undefined;
  /** Reads the picture with about so many pixels on its longer side, where `picture` is no place to read it from. */
  read?(node: Live, pixels: number): Promise<Picture> | undefined;
  /** What was stored at a web address is a file of the project now, of this name. */
  stored?(node: Live, address: string, name: string): void;
  /** The node is a picture of its own, that can be compared with others, kept and handed on. */
  isMedia?: true;
  /** What the viewer shows of the node, the picture that the card shows first of all. Kinds without it are not in it. */
  viewed?(node: Live): ViewedPicture[];
  /** How the list of the canvas's pictures shows the node. Kinds without it are not listed, nor is a node without an answer. */
  listed?(node: Live): ListedPicture | undefined;
}
