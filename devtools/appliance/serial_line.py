"""The device's end of a serial line, for the simulators: a pseudo-terminal under a fixed name, and orders on standard input."""
import fcntl
import os
import select
import signal
import sys
import termios
import time
import tty


def say(*words):
    print(*words, flush=True)


class Line:
    """Orders are lines on standard input: "NAME ARGUMENTS" calls the device's method order_NAME. All devices know
    "unplug" and "plug", and "fault KIND [COUNT]" for the next answers: drop, late, double, damage, or cut (the first
    answer after 0 bytes, the next after 1, and so on); "fault split" sends them byte by byte."""

    LATE_S = 1.5

    def __init__(self, link, baud=0):
        self.link, self.baud = link, baud
        self.master = None
        self.fault, self.faults_left, self.cut_at = None, 0, 0
        self.order_plug()

    def order_plug(self):
        self.order_unplug()
        self.master, self.slave = os.openpty()
        tty.setraw(self.slave)
        os.set_blocking(self.master, False)
        os.symlink(os.ttyname(self.slave), self.link)

    def order_unplug(self):
        if os.path.islink(self.link):
            os.unlink(self.link)
        if self.master is not None:
            os.close(self.master)
            os.close(self.slave)
            self.master = None

    def order_fault(self, kind, count="1"):
        self.fault, self.faults_left, self.cut_at = kind, int(count), 0

    def pace(self, byte_count):
        if self.baud:
            time.sleep(byte_count * 10 / self.baud)

    def write(self, data):
        self.pace(len(data))
        try:
            os.write(self.master, data)
        except BlockingIOError:
            pass  # nobody listens, and a wire keeps nothing

    def answer(self, data):
        fault = self.fault if self.faults_left > 0 else None
        self.faults_left -= fault is not None
        if fault == "late":
            time.sleep(self.LATE_S)
        elif fault == "double":
            data *= 2
        elif fault == "damage":
            middle = len(data) // 2
            data = data[:middle] + bytes([data[middle] ^ 0x11]) + data[middle + 1:]
        elif fault == "cut":
            data, self.cut_at = data[:self.cut_at % len(data)], self.cut_at + 1
        if fault == "split":
            for byte in data:
                self.write(bytes([byte]))
                time.sleep(0.002)
        elif fault != "drop":
            self.write(data)

    def obey(self, device, order):
        name, *arguments = order.split() or [""]
        method = getattr(device, "order_" + name, None) or getattr(self, "order_" + name, None)
        try:
            method(*arguments)
        except (TypeError, ValueError) as error:
            say("order not understood:", order, error)

    def serve(self, device):
        """Feeds device.receive(bytes), and calls device.tick() at least every 20 ms. Ends with SIGTERM."""
        signal.signal(signal.SIGTERM, lambda *_: sys.exit(0))
        orders, typed = [0], b""
        say("ready", self.link)
        try:
            while True:
                ready = select.select(orders + [self.master] * (self.master is not None), [], [], 0.02)[0]
                if 0 in ready:
                    more = os.read(0, 4096)
                    orders = orders if more else []
                    *lines, typed = (typed + more).split(b"\n")
                    for order in lines:
                        self.obey(device, order.decode())
                elif ready:
                    data = os.read(self.master, 64 if self.baud else 4096)
                    self.pace(len(data))
                    device.receive(data)
                if self.master is not None:
                    # A real port forgets the exclusive mode of a program that was killed; one that we hold open does not.
                    fcntl.ioctl(self.slave, termios.TIOCNXCL)
                    device.tick()
        finally:
            self.order_unplug()
