import type { EdgeRecord, NodeRecord } from './canvas-state';

/** Where the page finds the pictures of the asset library. `img:write` stores one in a project by the same text. */
export const ASSET_PICTURES = 'library';

/** Where the page finds what an entry looks like: by its id, and when it was saved. */
export const ASSET_PREVIEWS = 'library-previews';

/** A picture as it has come into the library. */
export interface StoredAsset {
  name: string;
  /** A small copy as a data URL; empty where the picture cannot be decoded. */
  thumb: string;
  /** In pixels, upright; 0 where not known. */
  width: number;
  height: number;
  label: string;
}

/** A picture that the user has put into the library. */
export interface AssetImage {
  /** The stored original; missing where an exchange file has brought none. */
  file?: string;
  label: string;
  /** The room that it belonged to. */
  room: string;
  /** In pixels, upright; 0 where not known. */
  width: number;
  height: number;
  /** A small copy as a data URL. */
  preview: string;
  /** What is known of the enlargement that it came by. */
  upscale?: unknown;
  /** The exchange file that it came from had no original. */
  missing?: true;
}

/** A picture that the nodes of a workflow show. */
export interface CarriedPicture {
  /** What their records call it: a file of the project that they come from. */
  name: string;
  /** Its copy in the library. */
  file: string;
}

/** An entry of the asset library: a workflow has a graph, a set of pictures says so, and all others are recipes. */
export interface Asset {
  id: string;
  name: string;
  category: string;
  description: string;
  version: number;
  /** When it was last saved or imported, in milliseconds since 1970. */
  createdAt: number;
  /** A picture of it as a data URL. */
  preview: string;
  kind?: string;
  recipe?: Record<string, unknown>;
  graph?: { version: 1; nodes: NodeRecord[]; edges: EdgeRecord[] };
  /** All that its nodes show, for other projects. */
  pictures?: CarriedPicture[];
  images?: AssetImage[];
}

export type AssetKind = 'workflow' | 'images' | 'asset';

/** An entry as a list shows it. */
export interface ListedAsset
  extends Pick<Asset, 'id' | 'name' | 'category' | 'description' | 'version' | 'createdAt' | 'recipe'> {
  kind: AssetKind;
  /** The address of its preview; empty without one. */
  preview: string;
  /** Of a workflow. */
  nodes: number;
  edges: number;
  /** How many pictures the user has put into it, and the first of them. */
  images: number;
  cover: string;
  /** Some of them have no original here. */
  isIncomplete: boolean;
}

/** An entry of an exchange file, which has its pictures here already. What the file says of the entry can be anything. */
export type IncomingAsset = Omit<Asset, 'id' | 'createdAt'> & {
  /** How many pictures the file had no original of. */
  missing: number;
};

/** Whether a text can be the id of an entry: it names a file. */
export function isAssetId(id: string): boolean {
  return /^[a-z\d-]{1,80}$/i.test(id);
}

export function assetKindOf({ graph, kind }: Pick<Asset, 'graph' | 'kind'>): AssetKind {
  if (graph) return 'workflow';
  return kind === 'images' ? 'images' : 'asset';
}
