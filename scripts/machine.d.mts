export declare const findChromium: () => string | undefined
export declare const installChromiumEarly: () => void
export declare const requireChromium: () => string
