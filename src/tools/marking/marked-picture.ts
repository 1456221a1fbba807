import { mediaOutputCacheKey, mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import { canvasOf, loadImageElement } from '../../canvas/stage/media/pictures';
import type { MadePicture } from '../../canvas/stage/node-kinds';
import { asDataURL } from '../../shell/workers/off-screen';
import { paintOps } from '../drawing/painting';
import { isOnPicture, ontoCopy } from '../drawing/shapes';
import { sourceOf } from '../tool-node';
import { cameraOf, type MarkedCamera, type MarkNode } from './cameras';
