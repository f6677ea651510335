import { DeviceStatus } from '../api/records/member';
import { capture } from '../platform/web/capture';
import type { RtpEncodingParameters } from '../sfu/records/rtp';
import type { ProduceOptions } from '../sfu/SendTransport';
import type { MediaDevices } from './MediaDevices';
import { type ProducerAppData, ShareType } from './protocol';

export const cameraSize = { width: 960, height: 540, frameRate: 30 };
const shareSize = { width: 1280, height: 720, frameRate: 25 };

/** How the camera is encoded while a member subscribes to it. */
export const watchedEncoding: Partial<RtpEncodingParameters> = {
  scalabilityMode: 'S3T3',
  dtx: true,
  maxBitrate: 5_000_000,
  scaleResolutionDownBy: 1,
  maxFramerate: 30,
  active: true,
};
/** How the camera is encoded while no member subscribes to it. */
export const unwatchedEncoding: Partial<RtpEncodingParameters> = {
  scalabilityMode: 'S3T3',
  dtx: true,
  maxBitrate: 1_000_000,
  scaleResolutionDownBy: 8,
  active: true,
};
const shareEncoding: Partial<RtpEncodingParameters> = {
  scalabilityMode: 'S1T3_KEY',
  dtx: true,
  maxBitrate: 24_000_000,
  scaleResolutionDownBy: 1,
  active: true,
};

export interface Source {
  /** Returns `undefined` if the user closes the dialog. */
  capture: (devices: MediaDevices) => Promise<MediaStreamTrack | undefined>;
  /** The browser asks the user each time what to capture. */
  isChosenByUser?: boolean;
  sending: Omit<ProduceOptions, 'track' | 'codec'> & { appData: ProducerAppData };
  /**
   * The notices if there is no such device, if the user doesn't allow it, for other errors, and if it ended by itself.
   */
  texts: Record<'missing' | 'notAllowed' | 'failed' | 'lost', string>;
}

const shareSource = (type: ShareType): Omit<Source, 'capture'> => ({
  sending: {
    source: 'screen',
    appData: { share: true, fromDevice: 'MOBILE', mediaStatus: { share_type: type, share_status: 1 } },
    codecOptions: { videoGoogleStartBitrate: 20_000, videoGoogleMinBitrate: 1000 },
    encodings: [shareEncoding],
  },
  texts: {
    missing: '共享屏幕失败,请稍后再试',
    notAllowed: '共享屏幕失败,请稍后再试',
    failed: '共享屏幕失败,请稍后再试',
    lost: '共享已中断，请重新共享',
  },
});

/** A share of images that the application draws. The caller adds `capture`. */
export const imageShare = shareSource(ShareType.images);

/** How the microphone, the camera and the screen are captured and sent. */
export const sources = {
  microphone: {
    capture: ({ audioInput }) => capture.microphone(audioInput.value?.deviceId),
    sending: {
      source: 'mic',
      appData: { source: 'mic', mediaStatus: { audio_type: 1, audio_status: DeviceStatus.on } },
      codecOptions: { opusStereo: true, opusFec: true, opusDtx: true },
    },
    texts: {
      missing: '没有找到麦克风设备',
      notAllowed: '无麦克风权限, 无法使用麦克风',
      failed: '打开麦克风失败',
      lost: '麦克风已关闭，请重新打开',
    },
  },
  camera: {
    capture: ({ isFrontCamera, chosenCamera }) =>
      capture.camera(
        { ...cameraSize, facingMode: isFrontCamera.value ? 'user' : 'environment' },
        chosenCamera.value,
      ),
    sending: {
      source: 'webcam',
      appData: { source: 'webcam', mediaStatus: { video_status: DeviceStatus.on, video_type: 1 } },
      codecOptions: { videoGoogleStartBitrate: 1000, videoGoogleMinBitrate: 1000 },
      encodings: [watchedEncoding],
    },
    texts: {
      missing: '当前设备没有摄像头',
      notAllowed: '无摄像头权限, 无法使用摄像头',
      failed: '操作出错，请稍后再试',
      lost: '摄像头已关闭，请重新打开',
    },
  },
  screen: {
    capture: () => capture.screen(shareSize),
    isChosenByUser: true,
    ...shareSource(ShareType.screen),
  },
} satisfies Record<string, Source>;
