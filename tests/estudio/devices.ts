import type { BrowserContext } from '@playwright/test';

/** Gives somebody's pages a camera that shows one colour and a microphone that hums one tone, to tell people apart by. */
export const giveDevices = ({ context }: { context: BrowserContext }, devices: { colour: string; hertz: number }) =>
  context.addInitScript(({ colour, hertz }) => {
    if (!navigator.mediaDevices) return; // about:blank
    const openCamera = () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 });
      const pen = canvas.getContext('2d') as CanvasRenderingContext2D;
      const paint = () => {
        pen.fillStyle = colour;
        pen.fillRect(0, 0, canvas.width, canvas.height);
      };
      paint();
      window.setInterval(paint, 100);
      return canvas.captureStream(10).getTracks();
    };
    const openMicrophone = () => {
      const context = new AudioContext();
      const microphone = new MediaStreamAudioDestinationNode(context);
      const hum = new OscillatorNode(context, { frequency: hertz });
      hum.connect(new GainNode(context, { gain: 0.3 })).connect(microphone);
      hum.start();
      addEventListener('click', () => context.resume()); // a page without a tap makes no sound
      return microphone.stream.getTracks();
    };
    navigator.mediaDevices.getUserMedia = async ({ video, audio } = {}) =>
      new MediaStream([...(video ? openCamera() : []), ...(audio ? openMicrophone() : [])]);
  }, devices);
